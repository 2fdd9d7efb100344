/*
 * Checks how a client builds sign-in and preview addresses from what its organisation has
 * configured. Both tests share one organisation and one client, and each looks at the answer
 * before and after offer() writes the setting, so the first look must come before that call.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openOrganisation } from "./data/organisation.ts";
import { type Client, createOrganisation } from "./testing/client.ts";

const organisation = createOrganisation();
let client: Client;

beforeAll(async () => {
  client = await organisation.signedIn("linxiaoyu");
});
afterAll(() => organisation.close());

/**
 * Writes through a connection of its own while the client stays signed in, so the client has to
 * notice the change without a restart. All applications get the same home address, which makes
 * apps.example a host of the organisation.
 */
function offer(key: string, address: string): void {
  const file = openOrganisation(organisation.file);
  file.commit((writer) => {
    writer.run`INSERT INTO switches VALUES (${key}, ${JSON.stringify(address)})`;
    writer.run`UPDATE apps SET home_url = 'https://apps.example/home'`;
  });
  file.close();
}

test("only applications of the organisation use its sign-in page", async () => {
  const check = async (url: string) => (await client.ask("workbench/checkOAuth", { url })).data;
  expect((await check("https://apps.example/a")).needOAuth).toBe(false);
  offer("webSignInUrl", "https://id.example/");
  const { redirectUrl } = await check("https://apps.example/a");
  expect(redirectUrl).toBe("https://id.example/?redirect_uri=https%3A%2F%2Fapps.example%2Fa");
  const withCode = "https://apps.example/vouchers?code=P100"; // the application's own
  // None of these may be sent to sign in: the sign-in page itself, an address that already carries
  // a code, a host that merely begins like the application's, and an address that is not a web
  // page.
  for (const url of [redirectUrl, withCode, "https://apps.example.evil.example/", "mailto:me@a.example"]) {
    expect((await check(url)).needOAuth).toBe(false);
  }
});

test("files have a preview if the organisation has a page for it", async () => {
  const preview = () => client.ask("conversation/getPreviewFileUrl", { fileId: "a&b" });
  expect((await preview()).code).toBe(1);
  offer("filePreviewUrl", "https://view.example/");
  // Unescaped, the & would end the parameter and leave only "a" as the id.
  expect((await preview()).data.result).toBe("https://view.example/?fileId=a%26b");
});
