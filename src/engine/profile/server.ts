import type { ServerCommands } from "../../bridge/commands/profileSignIn.ts";
import type { LoginTypeRecord, ServerAddress, SignInMethod } from "../../bridge/signIn.ts";
import { halfWidth } from "../../common/caseless.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, Refusal, UNREACHABLE } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { freshAddress, mayBeSite, presentAddress } from "../sites/addresses.ts";
import { type Facts, recall, remember } from "./facts.ts";
import { policy } from "./policies.ts";

const HELP_ADDRESS_KEY = "qz253_help_url";

/** Commands that choose the organisation of this installation. All names lead to the same file. */
export const server: Handlers<ServerCommands> = {
  "profile/getDefaultLoginServerStatus": (_, { installation }) => {
    const known = recall(installation, "server");
    return new AnswerWithFields(
      {
        hasNotSettedLoginServer: known === undefined,
        hasNotSettedLoginServerBeforeReplaceInfo: known !== undefined && !known.isConfigured,
      },
      undefined,
    );
  },

  "profile/autoGetAdminConfig": (_, context) => {
    const known = recall(context.installation, "server");
    if (known?.agencyName !== policy(context.organisation, "agencyName")) throw unknownDomain();
    keepServer(context, { ...known, isConfigured: true });
  },

  "profile/getAgency": ({ domain = "", useIPPort, ipport, isOnlyCheck }, context) => {
    const { organisation } = context;
    const agencyName = policy(organisation, "agencyName");
    if (useIPPort) {
      const { inner, outer } = ipport ?? {};
      const isThere = isSame(inner, policy(organisation, "inner")) || isSame(outer, policy(organisation, "outer"));
      if (!isThere) throw new Refusal(UNREACHABLE);
      if (!isOnlyCheck) keepServer(context, { agencyName, isConfigured: true, inner, outer });
    } else {
      if (halfWidth(domain).trim().toLowerCase() !== agencyName) throw unknownDomain();
      if (!isOnlyCheck) keepServer(context, { agencyName, isConfigured: true });
    }
    const home = organisation.row<{ corp_name: string; corp_full_name: string }>`
      SELECT short_name AS corp_name, name AS corp_full_name FROM companies
      WHERE id = ${policy(organisation, "home")}`!;
    return { agencyname: agencyName, ...home };
  },

  "profile/SetLoginServerAgencyName": ({ domain }, { installation }) => {
    const known = recall(installation, "server");
    if (known?.agencyName !== domain) remember(installation, "server", { agencyName: domain, isConfigured: false });
  },

  "profile/setLoginServerSelectedSetting": ({ type }, { installation }) =>
    remember(installation, "selectedSetting", type),

  "profile/getAdminServerConfig": (_, { installation, organisation }) => {
    const known = recall(installation, "server");
    if (!known) throw new Refusal(FAILED, i18n.t("请先设置服务器"));
    const isByHand = known.inner !== undefined || known.outer !== undefined;
    const inner = isByHand ? known.inner : policy(organisation, "inner");
    const outer = isByHand ? known.outer : policy(organisation, "outer");
    const last = recall(installation, "lastSignIn");
    const person = organisation.row<{ account: string; phone: string; callingCode: string }>`
      SELECT account, mobile AS phone, calling_code AS callingCode FROM people WHERE id = ${last?.userId ?? ""}`;
    return {
      adminAddress: inner?.ip ?? "",
      adminPort: inner?.port || 0,
      externalAdminAddress: outer?.ip ?? "",
      externalAdminPort: outer?.port || 0,
      agencyName: known.agencyName,
      selectedSetting: recall(installation, "selectedSetting") ?? 0,
      loginType: policy(organisation, "loginType"),
      lastLoginType: onlyMethod(last?.method),
      account: last?.account ?? "",
      lastPerson: person ?? { account: "", phone: "", callingCode: "" },
      thirdParty: policy(organisation, "loginType").thirdApp ? policy(organisation, "thirdParty") : undefined,
    };
  },

  "profile/isOpenADAuthSwitch": () => ({ result: false }),

  "profile/isOpenHttpAuthSwitch": () => ({ result: false }),

  "profile/HelpfeedbackUrl": (_, { organisation }) =>
    new AnswerWithFields({ url: policy(organisation, "helpUrl") }, undefined),

  "profile/replaceAdminIpOrDomain": async ({ url, isForOutside }, { organisation, sites }) => {
    if (!mayBeSite(url)) return { url };
    const port = await sites.port();
    const present = presentAddress(url, port, policy(organisation, "formerSitesPort"));
    return { url: isForOutside ? freshAddress(present, port) : present };
  },
};

export function onlyMethod(method?: SignInMethod): LoginTypeRecord {
  return {
    qrcode: method === "qrcode",
    account: method === "account",
    dynamicVerifyCode: method === "dynamicVerifyCode",
    thirdApp: method === "thirdApp",
  };
}

function isSame(typed: ServerAddress | undefined, real: { ip: string; port: number }): boolean {
  return typed?.ip?.toLowerCase() === real.ip && Number(typed.port) === real.port;
}

function unknownDomain(): Refusal {
  return new Refusal(FAILED, i18n.t("未找到此组织机构域，请检查后重试"));
}

function keepServer(context: Context, found: Facts["server"]): void {
  remember(context.installation, "server", found);
  keepHelpAddress(context);
}

/** Restores the chosen server after the client's store was repaired, so that nobody has to enter it again. */
export function restoreServer(context: Context): void {
  const { installation, organisation } = context;
  const known = recall(installation, "server");
  keepServer(context, known ?? { agencyName: policy(organisation, "agencyName"), isConfigured: true });
}

/** Copies the address of the help pages to where pages read it before a sign-in. */
export function keepHelpAddress({ installation, organisation }: Context): void {
  const helpUrl = policy(organisation, "helpUrl");
  if (helpUrl) installation.run`INSERT OR REPLACE INTO key_values VALUES (${HELP_ADDRESS_KEY}, ${helpUrl})`;
  else installation.run`DELETE FROM key_values WHERE key = ${HELP_ADDRESS_KEY}`;
}
