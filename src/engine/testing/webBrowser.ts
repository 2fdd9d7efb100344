/*
 * Lets tests visit sites over HTTP without a real browser. Each browser owns its cookie jars, one
 * per host name, which `open` reads before a request and fills from the answer, also at each
 * redirect. To open a page as a signed-in person, the client is first asked for a ticket, the
 * ticket's values go into the jar of its host, and only then is the address opened.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { Client } from "./client.ts";

export interface WebPage {
  at: string;
  status: number;
  text: string;
}

const LONGEST_ENCODED = 10_000;

/** A simple browser: keeps cookies for each host and follows redirects. */
export function newBrowser(language = "zh-CN") {
  const jars = new Map<string, Map<string, string>>();
  const jarOf = (address: string) => {
    const { hostname } = new URL(address);
    return jars.get(hostname) ?? jars.set(hostname, new Map()).get(hostname)!;
  };
  async function open(
    address: string,
    form?: Record<string, string>,
    origin = new URL(address).origin,
  ): Promise<WebPage> {
    const cookie = [...jarOf(address)].map((pair) => pair.join("=")).join("; ");
    // The scripts of the sites send long texts as JSON.
    const isLong = Object.values(form ?? {}).some(({ length }) => length > LONGEST_ENCODED);
    // Without a form `sent` is undefined and fetch makes a GET. For URLSearchParams, fetch sets
    // the content type itself.
    const sent = form && { method: "POST", body: isLong ? JSON.stringify(form) : new URLSearchParams(form) };
    const headers = {
      cookie,
      Connection: "close",
      "Accept-Language": language,
      ...(form && { Origin: origin }),
      ...(isLong && { "Content-Type": "application/json" }),
    };
    // Redirects are followed by hand, since automatic ones would hide the cookies set on the way.
    const answer = await fetch(address, { redirect: "manual", headers, ...sent });
    for (const set of answer.headers.getSetCookie()) {
      const [, name = "", value = ""] = /^([^=]+)=([^;]*)/.exec(set) ?? [];
      jarOf(address).set(name, value);
    }
    const next = answer.headers.get("location");
    // The next request is a GET without the form. A relative location is resolved against the
    // current address.
    if (next) return open(new URL(next, address).href);
    return { at: address, status: answer.status, text: await answer.text() };
  }
  return { open, jarOf };
}

/** Opens a page as the client does for a person who is signed in. */
export async function openSignedIn(client: Client, userId: UserId, url: string, language?: string) {
  const browser = newBrowser(language);
  const { data: check } = await client.ask("workbench/checkOAuth", { url });
  const { data: ticket } = await client.ask("workbench/replaceUrl", { userId, url: check.redirectUrl || url });
  const { searchParams } = new URL(ticket.url);
  const cookies = {
    vid: ticket.vid,
    st: ticket.st,
    cst: searchParams.get("cst"),
    deviceid: searchParams.get("deviceid"),
  };
  for (const [name, value] of Object.entries(cookies)) browser.jarOf(ticket.url).set(`qzapp.${name}`, value ?? "");
  return { browser, ticket, ...(await browser.open(ticket.url)) };
}
