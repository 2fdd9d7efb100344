import type { ArgsOf } from "../../../../bridge/native.ts";
import type { ServerAddress } from "../../../../bridge/signIn.ts";
import type { ValueOf } from "../../../../common/valueOf.ts";
import { isDomain, isDomainPort } from "../../../lib/links/rules.ts";
import { t } from "../../../lib/translator.ts";

/** How the server is entered. */
export const ServerMode = { byDomain: 0, byHand: 1 } as const;
export type ServerMode = ValueOf<typeof ServerMode>;

export interface TypedAddress {
  ip: string;
  port: string;
}

export interface ServerForm {
  mode: ServerMode;
  domain: string;
  inner: TypedAddress;
  outer: TypedAddress;
}

export type ServerQuery = NonNullable<ArgsOf<"profile/getAgency">>;

/** The request for the engine, or the text that says what is wrong. */
export function readServerForm({ mode, domain, inner, outer }: ServerForm): ServerQuery | { problem: string } {
  if (mode === ServerMode.byDomain) return domain ? { domain } : { problem: t("请输入组织机构域") };
  if (hasMistake(inner)) return { problem: t("请输入正确的内网服务器地址或端口") };
  if (hasMistake(outer)) return { problem: t("请输入正确的外网服务器地址或端口") };
  if (!isWhole(inner) && !isWhole(outer)) return { problem: t("请输入正确的服务器地址或端口") };
  return { useIPPort: true, ipport: { inner: toSend(inner), outer: toSend(outer) } };
}

/** An empty field is allowed, because one of the two addresses is enough. */
function hasMistake({ ip, port }: TypedAddress): boolean {
  return (ip !== "" && !isDomain(ip)) || (port !== "" && !isDomainPort(port));
}

function isWhole({ ip, port }: TypedAddress): boolean {
  return isDomain(ip) && isDomainPort(port);
}

function toSend({ ip, port }: TypedAddress): ServerAddress {
  return { ip, port: port === "" ? "" : Number(port) };
}
