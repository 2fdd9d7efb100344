import type { Readable } from "node:stream";
import { i18n } from "../../common/translator.ts";
import { withoutParams } from "../../common/urlHelper.ts";
import type { Organisation } from "../data/organisation.ts";
import { policy } from "../profile/policies.ts";
import { mayEnter } from "../workbench/users.ts";
import { lastingAddress, siteAt } from "./addresses.ts";
import { html, type Markup, pageOf } from "./html.ts";
import type { MachineUser } from "./machineUsers.ts";
import { isInClient, type Scope, secondsValid, storeSecret, takeCode, type Visitor, visitorWith } from "./signIns.ts";

/** A request to a site. */
export interface Visit {
  address: URL;
  /** The fields of a form that was sent. */
  form: URLSearchParams | undefined;
  cookies: ReadonlyMap<string, string>;
  /** Whose browser asks. */
  user: MachineUser;
  organisation: Organisation;
  /** Replaces the placeholder in a stored address. What leads to another site gets a path of its own. */
  realAddress(url: string): string;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string | string[]>;
  body: string | Uint8Array | Readable;
}

/** Answers a request. Undefined means that there is no such page. */
export type Site = (visit: Visit) => Reply | undefined | Promise<Reply | undefined>;

const COOKIE = "visit";

/** The person who is signed in to this site, by its cookie or by a ticket from their client. */
export const visitorOf = (visit: Visit): Visitor | undefined => guestOf(visit) ?? ticketHolder(visit);

const scopeOf = ({ address, user }: Visit): Scope => ({ host: address.hostname, user });

const guestOf = (visit: Visit) =>
  visitorWith(visit.organisation, "visit", scopeOf(visit), visit.cookies.get(COOKIE) ?? "");

function ticketHolder(visit: Visit): Visitor | undefined {
  const [vid, ...secrets] = ["vid", "st", "cst", "deviceid"].map((name) => visit.cookies.get(`qzapp.${name}`) ?? "");
  const visitor = visitorWith(visit.organisation, "ticket", scopeOf(visit), ...secrets);
  return visitor?.person === vid ? visitor : undefined;
}

/** The person, by the session cookie with which clients open documents. */
function documentReader(visit: Visit): Visitor | undefined {
  const [vid, ...secrets] = ["vid", "skey", "sid"].map((name) => visit.cookies.get(`ndoc_${name}`) ?? "");
  const visitor = visitorWith(visit.organisation, "ticket", scopeOf(visit), ...secrets);
  return visitor?.person === vid ? visitor : undefined;
}

/** Whether the client's own browser asks. No stranger has ever answered that one. */
export function comesFromClient(visit: Visit): boolean {
  const visitor = visitorOf(visit) ?? documentReader(visit);
  return visitor !== undefined && isInClient(visit.address.hostname, visitor);
}

/** Parameters that sign somebody in. They are removed from the address, because people share addresses. */
const KEYS = ["cst", "deviceid", "code"];

/**
 * A site for members of the organisation. Others are sent to the sign-in page and come back. The pages of an
 * application are only for people who may use it.
 */
export function forPeople(site: (visit: Visit, visitor: Visitor) => ReturnType<Site>): Site {
  const serve: typeof site = (visit, visitor) => {
    const { organisation, address } = visit;
    const name = siteAt(address.href, Number(address.port));
    if (name && mayEnter(organisation, visitor.person, name)) return site(visit, visitor);
    const title = i18n.t("无权访问");
    const content = html`<h1>${title}</h1><p>${i18n.t("如需使用，请联系管理员。")}</p>`;
    return { ...page(visit, title, content, visitor), status: 403 };
  };
  return (visit) => {
    const { organisation, address } = visit;
    const guest = guestOf(visit);
    if (guest && !KEYS.some((key) => address.searchParams.has(key))) return serve(visit, guest);
    const sent = takeCode(organisation, scopeOf(visit), address.searchParams.get("code") ?? "");
    const visitor = sent ?? ticketHolder(visit) ?? documentReader(visit) ?? guest;
    const next = withoutParams(address, ...KEYS);
    if (visitor) return signInVisitor(visit, visitor, next);
    const signIn = new URL(visit.realAddress(lastingAddress("signIn", "/")));
    signIn.searchParams.set("redirect_uri", next.href);
    return goTo(signIn.href);
  };
}

/** Signs a visitor in and continues to the address `next`. */
export function signInVisitor(visit: Visit, visitor: Visitor, next: URL): Reply {
  const secret = storeSecret(visit.organisation, "visit", scopeOf(visit), visitor);
  const seconds = secondsValid("visit", visit.address.hostname, visitor);
  const cookie = `${COOKIE}=${secret}; Path=/; Max-Age=${seconds}; HttpOnly; SameSite=Lax`;
  return goTo(next.href, { "Set-Cookie": cookie });
}

/** Redirects to an address. After a form this prevents a reload from sending it again. */
export const goTo = (address: string, headers: Reply["headers"] = {}): Reply => ({
  status: 303,
  headers: { Location: address, ...headers },
  body: "",
});

export function page({ organisation }: Visit, title: string, content: Markup, visitor?: Visitor): Reply {
  const home = organisation.row<{ name: string }>`
    SELECT name FROM companies WHERE id = ${policy(organisation, "home")}`;
  const person = visitor && nameOf(organisation, visitor);
  return {
    headers: { "Content-Type": "text/html; charset=utf-8" },
    body: pageOf(title, home?.name ?? "", content, person),
  };
}

const nameOf = (organisation: Organisation, { person }: Visitor) =>
  organisation.row<{ name: string }>`
    SELECT readable(name, english_name, hides) AS name FROM people WHERE id = ${person}`?.name;
