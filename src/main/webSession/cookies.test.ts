/*
 * Gives injectCookies a good, a repairable and an invalid cookie, with a fake session that refuses
 * addresses without https and the name "bad".
 */
import { expect, test, vi } from "vitest";
import type { WebCookie } from "../../shell/webSession.ts";
import { injectCookies } from "./cookies.ts";

test("a refused cookie is set again for its own domain, and an invalid one ends with an error", async () => {
  const logs: string[] = [];
  const set: string[] = [];
  const setCookies = vi.fn(async ([cookie]: readonly WebCookie[]) => {
    const { name, value, url, sameSite } = cookie!;
    if (!url.startsWith("https:") || name === "bad") throw new Error("Invalid cookie fields");
    set.push([url, name, value, sameSite].join(" "));
  });
  const given = [
    { name: "a", value: "secret", url: "https://a.example/", sameSite: "lax" },
    { name: "b", value: "secret", domain: ".b.example" },
    { name: "bad", value: "secret", domain: "b.example" },
    { name: "late", value: "secret", domain: "b.example" },
  ];
  const injected = injectCookies({ setCookies }, given, (text) => logs.push(text));
  await expect(injected).rejects.toThrow("Invalid");
  // The second cookie has no address, so its first try fails and the retry uses its domain without
  // the leading dot.
  expect(set).toEqual(["https://a.example/ a secret Lax", "https://b.example b secret "]);
  expect(logs).toEqual(["inject cookie a , b .b.example, bad b.example, late b.example"]);
  await injectCookies({ setCookies }, "none", () => {});
  // One try for a, two each for b and bad; late is never reached, and "none" adds nothing.
  expect(setCookies).toHaveBeenCalledTimes(5);
});
