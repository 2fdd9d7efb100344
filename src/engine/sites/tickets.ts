import { randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import { switchValue } from "../data/switches.ts";
import { deviceOf } from "../profile/session.ts";
import { mayEnter } from "../workbench/users.ts";
import { hasPlaceholder, lastingAddress, mayBeSite, realAddress, SITES, siteAt } from "./addresses.ts";
import { thisUser } from "./machineUsers.ts";
import { storeSecret } from "./signIns.ts";

/** An address with this ending asks for a sign-in first. The ending is removed, or the site would ask again. */
const MARK = /^#(?:mivora|kelvo)_redirect$/i;
/** A parameter by which the sign-in page knows that the client has signed the person in. */
const IS_SEEN_TO = "client";
/** The parameter by which a site learns from the sign-in page who its visitor is. */
const CODE = "code";

/**
 * The sign-in page that has to be opened before this address, or the empty text. Only sites of the organisation have
 * one.
 */
export async function signInFor({ organisation, sites }: Context, url: string): Promise<string> {
  const port = mayBeSite(url) ? await sites.port() : 0;
  const site = siteAt(url, port);
  const wanted = URL.parse(realAddress(url, port));
  if (!wanted) return "";
  if (MARK.test(wanted.hash)) wanted.hash = "";
  if (site === "signIn") return wanted.searchParams.has(IS_SEEN_TO) ? "" : seenTo(wanted);
  const applications = organisation.rows<{ home: string }>`SELECT home_url AS home FROM apps WHERE home_url <> ''`;
  const isForPeople = site !== undefined && site !== "home";
  if (!isForPeople && !applications.some(({ home }) => URL.parse(home)?.host === wanted.host)) return "";
  // The sign-in page would replace what the application means by its own code, such as the number of a voucher.
  if (!isForPeople && wanted.searchParams.has(CODE)) return "";
  const page = String(switchValue(organisation, "webSignInUrl") || lastingAddress("signIn", "/"));
  const signIn = URL.parse(hasPlaceholder(page) ? realAddress(page, await sites.port()) : page);
  if (!signIn || signIn.host === wanted.host) return "";
  signIn.searchParams.set("redirect_uri", wanted.href);
  return signIn.hostname === SITES.signIn.address ? seenTo(signIn) : signIn.href;
}

function seenTo(signIn: URL): string {
  signIn.searchParams.set(IS_SEEN_TO, "1");
  return signIn.href;
}

interface Ticket {
  st: string;
  cst: string;
  deviceid: string;
  /** The address for which the ticket is valid. */
  address: URL;
}

/** Makes a ticket for a site of the organisation. Refused for all other addresses, which must never get one. */
export async function ticketFor(context: Context, url: string): Promise<Ticket> {
  const { organisation, installation, session, sites, me } = context;
  const port = mayBeSite(url) ? await sites.port() : 0;
  const site = siteAt(url, port);
  if (!site || !mayEnter(organisation, me, site)) throw new Refusal(FAILED);
  const cst = randomUUID();
  const deviceid = deviceOf(installation);
  const visitor = { person: me, session: session.fingerprint ?? "" };
  const scope = { host: SITES[site].address, user: thisUser() };
  const st = storeSecret(organisation, "ticket", scope, visitor, cst, deviceid);
  return { st, cst, deviceid, address: new URL(realAddress(url, port)) };
}

/** The address with one part of the ticket in it, and the other part separately. */
export async function withTicket(context: Context, url: string): Promise<{ url: string; st: string; vid: UserId }> {
  const { st, cst, deviceid, address } = await ticketFor(context, url);
  address.searchParams.set("cst", cst);
  address.searchParams.set("deviceid", deviceid);
  return { url: address.href, st, vid: context.me };
}

/** A link that opens the administrators' console in any browser. It works once. */
export async function adminAddress({ organisation, session, sites, me }: Context): Promise<string> {
  const address = new URL(realAddress(lastingAddress("home", "/admin"), await sites.port()));
  const visitor = { person: me, session: session.fingerprint ?? "" };
  const scope = { host: address.hostname, user: thisUser() };
  address.searchParams.set(CODE, storeSecret(organisation, "code", scope, visitor));
  return address.href;
}
