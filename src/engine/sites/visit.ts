import type { Readable } from "node:stream";
import { i18n } from "../../common/translator.ts";
import type { Organisation } from "../data/organisation.ts";
import { policy } from "../profile/policies.ts";
import { mayEnter } from "../workbench/users.ts";
import { lastingAddress, siteAt } from "./addresses.ts";
import { html, type Markup, pageOf } from "./html.ts";
import { letIn, SECONDS_VALID, takeCode, type Visitor, visitorWith } from "./signIns.ts";

/** In which pages for everybody are written. What people and applications write is Chinese. */
export type Language = "zh-CN" | "en";

/** Of the client that serves the site: what belongs to the client itself speaks as it does. */
export const ownLanguage = (): Language => (i18n.locale === "en_US" ? "en" : "zh-CN");

/** What a site is asked for, and what it can know of who asks. */
export interface Visit {
  address: URL;
  /** What was filled in. */
  form: URLSearchParams | undefined;
  cookies: ReadonlyMap<string, string>;
  organisation: Organisation;
  language: Language;
  /** Of the organisation's other sites too: their placeholder stands in stored addresses. */
  realAddress(url: string): string;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string | string[]>;
  body: string | Uint8Array | Readable;
}

/** Nothing: the site has no such page. */
export type Site = (visit: Visit) => Reply | undefined | Promise<Reply | undefined>;

const COOKIE = "visit";

/** Whom the site knows by its own cookie, or by the ticket that a client of the organisation has given it. */
export const visitorOf = (visit: Visit): Visitor | undefined => guestOf(visit) ?? ticketHolder(visit);

const guestOf = ({ organisation, address, cookies }: Visit) =>
  visitorWith(organisation, "visit", address.hostname, cookies.get(COOKIE) ?? "");

function ticketHolder({ organisation, address, cookies }: Visit): Visitor | undefined {
  const [vid, ...secrets] = ["vid", "st", "cst", "deviceid"].map((name) => cookies.get(`qzapp.${name}`) ?? "");
  const visitor = visitorWith(organisation, "ticket", address.hostname, ...secrets);
  return visitor?.person === vid ? visitor : undefined;
}

/** By the session with which a client opens documents. */
function documentReader({ organisation, address, cookies }: Visit): Visitor | undefined {
  const [vid, ...secrets] = ["vid", "skey", "sid"].map((name) => cookies.get(`ndoc_${name}`) ?? "");
  const visitor = visitorWith(organisation, "ticket", address.hostname, ...secrets);
  return visitor?.person === vid ? visitor : undefined;
}

/** What lets somebody in. People send addresses to each other, so it must not stay in them. */
const KEYS = ["cst", "deviceid", "code"];

/**
 * A site for the organisation's people alone. Others are asked who they are, and then come back. Where applications live,
 * it serves whoever may use them.
 */
export function forPeople(site: (visit: Visit, visitor: Visitor) => ReturnType<Site>): Site {
  const serve: typeof site = (visit, visitor) => {
    const { organisation, address } = visit;
    const name = siteAt(address.href, Number(address.port));
    if (name && mayEnter(organisation, visitor.person, name)) return site(visit, visitor);
    return { ...page(visit, "无权访问", html`<h1>无权访问</h1><p>如需使用，请联系管理员。</p>`, visitor), status: 403 };
  };
  return (visit) => {
    const { organisation, address } = visit;
    const guest = guestOf(visit);
    if (guest && !KEYS.some((key) => address.searchParams.has(key))) return serve(visit, guest);
    const sent = takeCode(organisation, address.hostname, address.searchParams.get("code") ?? "");
    const visitor = sent ?? ticketHolder(visit) ?? documentReader(visit) ?? guest;
    const next = new URL(address);
    for (const key of KEYS) next.searchParams.delete(key);
    if (visitor) return welcome(visit, visitor, next);
    const signIn = new URL(visit.realAddress(lastingAddress("signIn", "/")));
    signIn.searchParams.set("redirect_uri", next.href);
    return goTo(signIn.href);
  };
}

/** Knows them from now on. */
export function welcome({ organisation, address }: Visit, visitor: Visitor, next: URL): Reply {
  const secret = letIn(organisation, "visit", address.hostname, visitor);
  const cookie = `${COOKIE}=${secret}; Path=/; Max-Age=${SECONDS_VALID.visit}; HttpOnly; SameSite=Lax`;
  return goTo(next.href, { "Set-Cookie": cookie });
}

/** Also after a form: a reload then does not send it again. */
export const goTo = (address: string, headers: Reply["headers"] = {}): Reply => ({
  status: 303,
  headers: { Location: address, ...headers },
  body: "",
});

export function page(
  { organisation }: Visit,
  title: string,
  content: Markup,
  visitor?: Visitor,
  language: Language = "zh-CN",
): Reply {
  const home = organisation.row<{ name: string }>`
    SELECT name FROM companies WHERE id = ${policy(organisation, "home")}`;
  const person = visitor && nameOf(organisation, visitor);
  return {
    headers: { "Content-Type": "text/html; charset=utf-8" },
    body: pageOf(title, home?.name ?? "", content, { person, language }),
  };
}

const nameOf = (organisation: Organisation, { person }: Visitor) =>
  organisation.row<{ name: string }>`SELECT name FROM people WHERE id = ${person}`?.name;
