import { expect, test } from "vitest";
import { pageFacts } from "./pageFacts.ts";
import type { WebViewHandle } from "./webPage.ts";

const OWN = "https://own.example/";
const TICKET = "cst=C&deviceid=D";

test.each([
  [
    "what the client has put in is cut",
    OWN,
    `${OWN}?${TICKET}`,
    `${OWN}next?x=1&vid=7&st=S&${TICKET}`,
    `${OWN}next?x=1`,
  ],
  ["a site's own names stay", OWN, `${OWN}?${TICKET}`, `${OWN}play?vid=123&x=1`, `${OWN}play?vid=123&x=1`],
  ["those of others too", OWN, OWN, `${OWN}?vid=1&st=2&cst=3&deviceid=4`, `${OWN}?vid=1&st=2&cst=3&deviceid=4`],
  ["the first page loaded anew", OWN, `${OWN}?code=C`, `${OWN}?code=C`, OWN],
  ["what the sign-in has put in", OWN, `${OWN}?code=C`, `${OWN}?code=C#/next`, `${OWN}#/next`],
  [
    "signed ones as they are",
    OWN,
    `${OWN}?code=C`,
    `${OWN}a?q=a%20b&code=C&flag&sig=~(1)`,
    `${OWN}a?q=a%20b&flag&sig=~(1)`,
  ],
  ["one that had them before", `${OWN}?${TICKET}`, `${OWN}?${TICKET}`, `${OWN}a?${TICKET}`, `${OWN}a?${TICKET}`],
])("an address that works for other people too: %s", (_, url, firstAddress, currentUrl, address) => {
  const view = { canGoBack: () => true, currentUrl: () => currentUrl } as WebViewHandle;
  expect(
    pageFacts(
      () => view,
      { url, title: "" },
      () => ({ askedAddress: url, firstAddress }),
    ).address(),
  ).toBe(address);
});
