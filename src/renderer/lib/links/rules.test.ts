import { expect, test } from "vitest";
import { httpReg, isDomain, isDomainPort, RICH_LINKS, WEB_LINKS } from "./rules.ts";

test.each([
  ["a.example", true],
  ["KELVO-1.a.example", true],
  ["1.1", true],
  ["a.", false],
  ["example", false],
  ["-a.example", false],
  [`${"a".repeat(64)}.example`, false],
  [`${"a.".repeat(127)}ab`, false],
  ["a.example\n", false],
  ["", false],
])("%j is a domain: %s", (text, expected) => {
  expect(isDomain(text)).toBe(expected);
});

test.each([
  ["0", true],
  ["65535", true],
  ["65536", false],
  ["080", false],
  ["1e3", false],
  ["", false],
])("%j is a port: %s", (text, expected) => {
  expect(isDomainPort(text)).toBe(expected);
});

test("the pattern for links gives the same result when it is used again", () => {
  expect([1, 2].map(() => httpReg.test("见 www.a.com"))).toEqual([true, true]);
});

test("the long signed address of a download is one link", () => {
  const link = `https://files.a.example/x.zip?signature=${"0aF%2B".repeat(400)}`;
  for (const links of [WEB_LINKS, RICH_LINKS]) expect(`见${link}.`.match(links)).toEqual([link]);
});
