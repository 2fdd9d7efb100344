/*
 * Pins down how addresses are recognised, taken apart, built and decoded. Most helpers work on
 * plain text by patterns, so many cases are texts that no URL parser would accept or would read
 * differently. Two readers of parameters are compared with their own rules: one also looks behind
 * "#", the other follows form encoding.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  buildUrlWithParam,
  decode,
  getHostFromUrl,
  getSearchUrlParam,
  getUrlSchema,
  getUrlWithoutHash,
  isUrlHasPrefixAndSuffix,
  isUrlHasPrefixOrSuffix,
  isValidHttpUrl,
  toParams,
  toUrl,
  urlCheck,
} from "./urlHelper.ts";

afterEach(() => {
  // Some tests replace `console.error` or `location`; both must be back before the next test.
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test.each([
  ["见 https://a.example/x 。", true],
  ["http://localhost/x", false],
  ["a.example", false],
  ["  ", false],
  [undefined, false],
])("%j contains a web address: %s", (text, expected) => {
  // The host needs a dot, which is why localhost fails. The address may stand anywhere in the
  // text.
  expect(urlCheck(text)).toBe(expected);
});

test.each([
  ["https://a.example/x", "https", true],
  ["HTTP://localhost", "http", true],
  ["javascript:alert(1)", "javascript", false],
  ["见 https://a.example", "", false],
  ["/x", "", false],
])("scheme of %s", (text, schema, isWeb) => {
  expect(getUrlSchema(text)).toBe(schema);
  // Parsing puts the scheme in lower case. A text that does not parse as a whole has the scheme
  // "".
  expect(isValidHttpUrl(text)).toBe(isWeb);
});

test.each([
  ["https://me@a.example:81/x?y=//z", "me@a.example:81"],
  ["https://a.example?x=1", "a.example?x=1"],
  ["a.example/x", "null"],
  ["", "null"],
  [undefined, "page.example"],
])("host of %s", (text, expected) => {
  // `location` is read only if no text is given.
  vi.stubGlobal("location", { href: "https://page.example/index.html" });
  // Everything up to the next slash counts as host, including user, port and even a query. An
  // empty text does not fall back to the page.
  expect(getHostFromUrl(text)).toBe(expected);
});

test.each([
  ["https://a.example/x#/home#top", "https://a.example/x"],
  ["https://a.example/x", "https://a.example/x"],
  ["", ""],
])("%s without its hash", (text, expected) => {
  expect(getUrlWithoutHash(text)).toBe(expected);
});

test.each([
  [{}, ""],
  [{ a: 1, b: undefined, c: null }, "a=1&b=&c=null"],
  [{ b: "x&y=z 中", a: "(!*')" }, "b=x%26y%3Dz%20%E4%B8%AD&a=(!*')"],
  [{ title: "half an emoji \ud83d" }, "title=half%20an%20emoji%20%EF%BF%BD"],
])("query of %j", (params, expected) => {
  // undefined becomes an empty value but null the word "null". `encodeURIComponent` throws on half
  // an emoji, so it is replaced by U+FFFD first.
  expect(buildUrlWithParam(params)).toBe(expected);
});

test.each([
  ["route", "route?a=1"],
  ["route?", "route?a=1"],
  ["route?b=2", "route?b=2&a=1"],
])("parameters after %s", (base, expected) => {
  expect(toUrl(base, { a: 1 })).toBe(expected);
});

test.each([
  ["", undefined],
  ["route", {}],
  ["route?a=1&a=2", { a: "2" }],
  ["route?k=x=y", { k: "x" }],
  [
    "index.html?lang=zh_CN&system=en_US#/new?id=7&name=%E4%B8%AD+",
    { lang: "zh_CN", system: "en_US#/new", id: "7", name: "中+" },
  ],
  ["route?a=&b", { a: "" }],
])("parameters of %s", (text, expected) => {
  // A value ends at "?", "&" or "=", but not at "#", hence "en_US#/new" and the x of "x=y". The
  // last of equal names wins, a name without "=" is skipped, and "+" is no blank.
  expect(toParams(text)).toEqual(expected);
});

test("a parameter that cannot be decoded does not affect the others, and is not logged", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  // "100%" makes `decodeURIComponent` throw; each pair is caught on its own, so b survives.
  expect(toParams("route?a=100%&b=2")).toEqual({ b: "2" });
  expect(error).toHaveBeenCalledWith("decode url error with url route");
});

test("parameters are unchanged after being written into an address and read from it", () => {
  const params = { name: "a=b&c?d#e%20+ 中", empty: "" };
  // Holds because writing escapes each character at which reading would split.
  expect(toParams(toUrl("route", params))).toEqual(params);
});

test("form parameters of an address", () => {
  // Here "+" is a blank and the part after "#" is ignored, unlike in `toParams`.
  expect(getSearchUrlParam("https://a.example/?a=1+2&a=3+4&b=%26#c=5")).toEqual({ a: "3 4", b: "&" });
  // `new URL` needs a complete address.
  expect(() => getSearchUrlParam("/?a=1")).toThrow();
});

test.each([
  ["%E4%B8%AD文%21", "中文!"],
  ["100% +", "100% +"],
])("%s decoded", (text, expected) => {
  // Escapes in a row are decoded together, as 中 takes three bytes. A "%" without two hex digits
  // stays.
  expect(decode(text)).toBe(expected);
});

test.each([
  ["https://Open.example/x#back", true, true],
  ["open.example#back", true, true],
  ["https://other.example/open.example#back", false, true],
  ["https://open.example/x", false, true],
  ["https://other.example/#back", false, true],
  ["https://other.example/", false, false],
  ["", false, false],
])("%s has the prefix and the suffix: %s; it has one of them: %s", (url, both, either) => {
  expect(isUrlHasPrefixAndSuffix(url, "open.example", "#back")).toBe(both);
  expect(isUrlHasPrefixOrSuffix(url, "open.example", "#back")).toBe(either);
});

test("a mark before the host does not count", () => {
  // The last "http" is at 0, before the host at 8.
  expect(isUrlHasPrefixAndSuffix("https://open.example", "open.example", "http")).toBe(false);
});
