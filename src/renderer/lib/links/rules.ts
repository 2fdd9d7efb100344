import { appLinkSchemes, isOpenable } from "../../../common/linkSchemes.ts";
import { MOST_LETTERS } from "../../../common/messageLength.ts";

/** The class of elements that open a link when they are clicked. */
export const LINK_CLASS = "span_link_msg";

const SCHEMES = ["https?", "mailto", ...appLinkSchemes].join("|");
const TOP_LEVEL = "top|xyz|co|pw|cc|biz|cn|com|edu|gov|int|mil|net|org|info|name|museum|coop|aero";
const IPV4 = "\\d{1,3}(?:\\.\\d{1,3}){3}(?!\\d)";
const INSIDE = "\\w.?,;'\\-[\\]~/:*+()=&#!$%|@{}";

/** A rule for links. Everything after the host belongs to the link, except a full stop or bracket at its end. */
function linkRule(inLabel: string, inside: string, last: string): string {
  const host = `(?:[a-z\\d][${inLabel}]{0,128}\\.){1,5}(?:${TOP_LEVEL})`;
  return `(?:(?:${SCHEMES})://|${host})[${inside}]{0,${MOST_LETTERS}}[${last}]|${IPV4}`;
}

const webLink = linkRule("\\w@\\-", INSIDE, "\\w\\-~/*+=&#$%@{}");
/** In texts of services, Chinese characters can be a part of an address. In texts of people they follow it. */
const richLink = linkRule("\\w@", `${INSIDE}\\u4e00-\\u9fa5？`, "\\w\\-~/*+=&#$%@\\u4e00-\\u9fa5？");

/** For testing one text. The patterns below find all links in a text. */
export const httpReg = new RegExp(webLink, "i");
export const WEB_LINKS = new RegExp(webLink, "gi");
export const RICH_LINKS = new RegExp(richLink, "gi");
export const EMAILS = /\w+(?:[-+.]\w+)*@\w+(?:[-.]\w+)*\.\w+(?:[-.]\w+)*/g;

const WHOLE_EMAIL = /^[\w.+-]+@[\w-]+(?:\.[\w-]+)+$/;
const HTTP = /^https?:\/\//i;

/** True for a link with an e-mail address behind its host. */
export function isWebAddress(link: string): boolean {
  return /^(?:https?:\/\/)?[\w.-]+(?::\d+)?(?:[/?#]|$)/i.test(link) || (!HTTP.test(link) && isOpenable(link));
}

/** Whether a text can be opened as an address. The scheme may be missing. */
export function isLink(text: string): boolean {
  return /^(?:https?:\/\/|[\w@+-]+\.)/i.test(text) || isOpenable(text);
}

/** The address to open for a link as it stands in a text. */
export function checkUrlHost(link: string): string {
  if (WHOLE_EMAIL.test(link)) return `mailto:${link}`;
  if (isOpenable(link)) return link.replace(/^mailto:\/\//i, "mailto:");
  const url = HTTP.test(link) ? link : `http://${link}`;
  // If port or path are invalid, the address without them still leads to the right site.
  return URL.canParse(url) ? url : (/^https?:\/\/[\w@-]+(?:\.[\w@-]+)+/i.exec(url)?.[0] ?? url);
}

export function httpCheck(text: string): boolean {
  return /^https?:\/\//.test(text);
}

export function isDomain(text: string): boolean {
  return /^(?=.{3,255}$)[a-z\d][a-z\d-]{0,62}(?:\.[a-z\d][a-z\d-]{0,62})+$/i.test(text);
}

export function isDomainPort(text: string): boolean {
  return /^(?:0|[1-9]\d{0,4})$/.test(text) && Number(text) <= 65535;
}
