import { createHash } from "node:crypto";
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { LOCAL_ID_PREFIX } from "../../common/localIds.ts";
import { i18n, inLanguage, type Locale } from "../../common/translator.ts";
import { withoutQuery } from "../../common/urlHelper.ts";
import type { Organisation } from "../data/organisation.ts";
import type { Log } from "../log.ts";
import { freshAddress, realAddress, type SiteName, withoutFolder } from "./addresses.ts";
import { driveSite } from "./drive/driveSite.ts";
import { homeSite } from "./homeSite.ts";
import { html } from "./html.ts";
import { leaveSite } from "./leave/leaveSite.ts";
import { userBehind } from "./machineUsers.ts";
import { roomsSite } from "./meetingRooms/roomsSite.ts";
import { newsSite } from "./newsSite.ts";
import { hasLostPerson, PROOF_PATH, proven } from "./pageProofs.ts";
import { phoneSite } from "./phoneSite.ts";
import { providerSite } from "./provider/providerSite.ts";
import { lastWorker, scriptAt } from "./scripts.ts";
import { signInSite } from "./signInSite.ts";
import { comesFromClient, goTo, page, type Reply, type Site, type Visit, visitorOf } from "./visit.ts";

const SITES: Record<SiteName, Site> = {
  home: homeSite,
  signIn: signInSite,
  news: newsSite,
  leave: leaveSite,
  rooms: roomsSite,
  phone: phoneSite,
  drive: driveSite,
  provider: providerSite,
};
/** These have only Chinese pages, like the content that people write there. */
const IN_CHINESE: readonly SiteName[] = ["news", "leave", "rooms"];
/** The scheme of pictures that lie on the visitor's machine. The client shows them in the page. */
const LOCAL_PICTURES = LOCAL_ID_PREFIX.replace("//", "");
/**
 * In bytes. Reading a form keeps the client from all other work, and encoded ones take the longest. So little is read
 * for people whom the site does not know.
 */
const LARGEST = { unknown: 64 * 1024, encoded: 1024 * 1024, json: 8 * 1024 * 1024 };
const MOST_FIELDS = 1000;

/**
 * No other site may show these pages in a frame, or learn the address from which somebody came. The sites keep nothing
 * but cookies in a browser. Whatever else it has for their addresses is of a stranger who had the port while no client
 * ran: his service worker would read all that people open and type here. So it goes before anybody gets an answer.
 */
const HEADERS = {
  "Cache-Control": "no-store",
  "Clear-Site-Data": '"storage"',
  "Content-Security-Policy": `default-src 'self'; img-src 'self' ${LOCAL_PICTURES}; style-src 'unsafe-inline'; frame-src 'none'; object-src 'none'; frame-ancestors 'none'`,
  "Referrer-Policy": "same-origin",
  "X-Content-Type-Options": "nosniff",
  "X-Frame-Options": "DENY",
};

export interface Served {
  site: SiteName;
  /** Scheme, host name and port. */
  origin: string;
  /** A secret for as long as this client has the address without a break. */
  tenure: string;
  organisation: Organisation;
  log: Log;
}

export async function answer(served: Served, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { site, log } = served;
  try {
    const language = IN_CHINESE.includes(site) ? "zh_CN" : languageOf(request.headers["accept-language"]);
    const { status = 200, headers, body } = await inLanguage(language, () => replyTo(served, request));
    response.writeHead(status, { ...HEADERS, ...headers });
    if (body instanceof Readable)
      await pipeline(body, response).catch(() => {}); // the visitor has closed the connection
    else response.end(request.method === "HEAD" ? undefined : body);
  } catch (error) {
    log.note(4, `[sites] ${site}${withoutQuery(request.url ?? "")}: ${error instanceof Error ? error.stack : error}`);
    response.writeHead(500).end();
  }
}

async function replyTo({ site, origin, tenure, organisation }: Served, request: IncomingMessage): Promise<Reply> {
  const { method = "", headers, url = "" } = request;
  const address = URL.parse(url, origin);
  // Refuses other host names that resolve to this machine, and forms that pages of other sites send.
  const isOurs = `http://${headers.host}` === origin && address?.origin === origin;
  if (!isOurs || (method === "POST" && headers.origin !== origin)) return { status: 403, body: "" };
  if (!["GET", "HEAD", "POST"].includes(method)) return { status: 405, body: "" };

  const port = Number(address.port);
  const visit: Visit = {
    address,
    form: undefined,
    organisation,
    cookies: cookiesIn(headers.cookie),
    user: await userBehind(request.socket),
    realAddress(stored) {
      const real = realAddress(stored, port);
      return URL.parse(real)?.origin === origin ? real : freshAddress(real, port);
    },
  };
  // These need no visitor.
  if (headers["service-worker"]) return lastWorker()!;
  const path = withoutFolder(address.pathname);
  const common = path === PROOF_PATH ? { status: 204, body: "" } : scriptAt(path);
  if (common) return proven(visit, headers, common);
  if (hasLostPerson(visit, headers)) {
    const body = i18n.t("登录已失效。请在新标签页中打开此页并登录，然后重试。");
    return proven(visit, headers, { status: 401, body });
  }
  const form = method === "POST" ? await formIn(request, visitorOf(visit) !== undefined) : undefined;
  if (typeof form === "number") return proven(visit, headers, { status: form, body: "" });
  const isFresh = path !== address.pathname;
  const reply = isFresh ? goTo(`${origin}${path}${address.search}`) : await SITES[site]({ ...visit, form });
  return proven(visit, headers, emptyingCache(visit, headers, tenure, reply ?? missingPage(visit)));
}

const SECONDS_MARKED = 12 * 60 * 60;

/**
 * Has a browser drop its cache with the first page that it gets from us. To do so with each would hold up its person by
 * up to two seconds. The mark is worth nothing to other users, who could put it into somebody's browser.
 */
function emptyingCache(visit: Visit, headers: IncomingHttpHeaders, tenure: string, reply: Reply): Reply {
  const mark = `emptied-${createHash("sha256").update(`${tenure} ${visit.user}`).digest("hex")}`;
  const isPage = headers["sec-fetch-mode"] === "navigate";
  if (!isPage || visit.cookies.has(mark) || comesFromClient(visit)) return reply;
  const cookie = `${mark}=; Path=/; Max-Age=${SECONDS_MARKED}; HttpOnly; SameSite=Lax`;
  const cookies = [reply.headers?.["Set-Cookie"] ?? [], cookie].flat();
  return { ...reply, headers: { ...reply.headers, "Set-Cookie": cookies, "Clear-Site-Data": '"cache", "storage"' } };
}

function missingPage(visit: Visit): Reply {
  const title = i18n.t("页面不存在");
  return { ...page(visit, title, html`<h1>${title}</h1><p><a href="/">${i18n.t("返回首页")}</a></p>`), status: 404 };
}

/** Several clients serve the sites, so pages speak the language of the request, not that of whichever client answers. */
function languageOf(accepted = ""): Locale {
  const known = accepted.split(",").find((one) => /^\s*(zh|en)\b/i.test(one)) ?? "";
  if (/^\s*en/i.test(known)) return "en_US";
  return /^\s*zh-(hant|hk|tw|mo)\b/i.test(known) ? "zh_HK" : "zh_CN";
}

/** The form, or the status with which it is refused. */
async function formIn(request: IncomingMessage, isFromKnown: boolean): Promise<URLSearchParams | number> {
  // Pages send long texts as JSON: encoded as a form they would be three times as long.
  const isJson = request.headers["content-type"] === "application/json";
  const largest = isFromKnown ? LARGEST[isJson ? "json" : "encoded"] : LARGEST.unknown;
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request) {
    size += part.length;
    if (size > largest) return 413;
    parts.push(part);
  }
  const body = Buffer.concat(parts).toString();
  const fields = isJson ? fieldsIn(body) : body;
  const count = typeof fields === "string" ? fields.split("&", MOST_FIELDS + 1).length : fields?.length;
  return count && count <= MOST_FIELDS ? new URLSearchParams(fields) : 400;
}

function fieldsIn(json: string): [string, string][] | undefined {
  try {
    const fields = Object.entries<unknown>(JSON.parse(json));
    return fields.every((field): field is [string, string] => typeof field[1] === "string") ? fields : undefined;
  } catch {
    return undefined;
  }
}

function cookiesIn(header = ""): ReadonlyMap<string, string> {
  const pairs = header.split("; ").map((pair): [string, string] => {
    const [, name = "", value = ""] = /^([^=]*)=(.*)$/.exec(pair) ?? [];
    return [name, value];
  });
  return new Map(pairs);
}
