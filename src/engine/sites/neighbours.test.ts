import { createServer, type RequestListener } from "node:http";
import { expect, onTestFinished, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { openForReading } from "../data/database.ts";
import { openOrganisation } from "../data/organisation.ts";
import { policy } from "../profile/policies.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { SITES, type SiteName, siteNames } from "./addresses.ts";
import { thisUser } from "./machineUsers.ts";
import { proveIdentity } from "./neighbours.ts";
import { storeSecret, visitorWith } from "./signIns.ts";

async function begin() {
  const organisation = createOrganisation();
  onTestFinished(() => organisation.close());
  const client = await organisation.client("first");
  const file = openForReading(organisation.file);
  onTestFinished(() => file.close());
  const port = policy(file, "sitesPort");
  return {
    organisation,
    client,
    file,
    port,
    /** Others on the port. Like programs of another account, they share it with nobody, unless told so. */
    async occupy(sites: readonly SiteName[], answer: RequestListener, reusePort = false) {
      const servers = sites.map(() => createServer(answer));
      const leave = () => {
        for (const server of servers) {
          server.close();
          server.closeAllConnections();
        }
      };
      onTestFinished(leave);
      for (const [at, server] of servers.entries()) {
        const listening = Promise.withResolvers<void>();
        server.listen({ host: SITES[sites[at]!].address, port, reusePort }, listening.resolve);
        await listening.promise;
      }
      return leave;
    },
  };
}

const addressFrom = async (client: Client) =>
  (await client.ask("profile/replaceAdminIpOrDomain", { url: "http://server.invalid/eula" })).data.url;

const textAt = async (url: string) => (await fetch(url, { signal: AbortSignal.timeout(500) })).text();
const TERMS = "<h1>";

test("a client takes over the sites when a colleague's client no longer serves them", async () => {
  const { client, file, port, occupy } = await begin();
  const leave = await occupy(siteNames, (request, response) => {
    if (!proveIdentity(file, request, response)) response.end("served by a colleague");
  });
  const address = await addressFrom(client);
  expect(new URL(address).port).toBe(String(port));
  expect(await textAt(address)).toBe("served by a colleague");

  leave();

  await vi.waitFor(async () => expect(await textAt(address)).toContain(TERMS), { timeout: 5000 });
  expect(await addressFrom(client)).toBe(address);
});

test("a program that only claims to serve the sites gets no requests, even if it has one address only", async () => {
  const { client, file, port, occupy } = await begin();
  const { id } = file.row<{ id: string }>`SELECT id FROM organisation`!;
  const asked: unknown[] = [];
  const leave = await occupy(["drive"], ({ url, headers }, response) => {
    asked.push([url, headers.cookie]);
    response.writeHead(200, { "x-organisation": id, "x-proof": "I have none" }).end();
  });

  const address = await addressFrom(client);

  expect(new URL(address).port).not.toBe(String(port));
  expect(await textAt(address)).toContain(TERMS);
  expect(new Set(asked.map(String))).toEqual(new Set(["/,"]));

  // Addresses that people have kept go on working: in clients at once, elsewhere as soon as the port is free.
  const former = `http://${SITES.drive.address}:${port}/`;
  const { data } = await client.ask("profile/replaceAdminIpOrDomain", { url: former });
  expect(data.url).toBe(`http://${SITES.drive.address}:${new URL(address).port}/`);
  leave();
  await vi.waitFor(async () => expect(await textAt(former)).toContain("登录"), { timeout: 5000 });
});

test("a program that has taken a site's port cannot use the secrets that visitors send there", async () => {
  const { organisation, client, occupy } = await begin();
  const store = openOrganisation(organisation.file);
  onTestFinished(() => store.close());
  const visitor = { person: "20000001" as UserId, session: "" };
  const own = { host: SITES.drive.address, user: thisUser() };
  const secret = storeSecret(store, "visit", own, visitor);
  await occupy(["drive"], (_, response) => response.end());

  await addressFrom(client);

  expect(visitorWith(store, "visit", { ...own, user: "65534" }, secret)).toBeUndefined();
  // Whoever writes in a page stays signed in.
  expect(visitorWith(store, "visit", own, secret)).toEqual(visitor);
});

test("a suspended client gets hardly any requests", async () => {
  const { organisation, client, port, occupy } = await begin();
  await addressFrom(client);
  await occupy(siteNames, () => {}, true);
  const other = await organisation.client("second");
  const address = await addressFrom(other);
  expect(new URL(address).port).toBe(String(port));

  const isServed = () =>
    textAt(address).then(
      () => true,
      () => false,
    );
  await vi.waitFor(
    async () => {
      const served = await Promise.all(Array.from({ length: 100 }, isServed));
      expect(served.filter(Boolean).length).toBeGreaterThan(90);
    },
    { timeout: 20_000 },
  );
});

test("sites move to another port when the client of another account that serves them is suspended", async () => {
  const { client, port, occupy } = await begin();
  await occupy(siteNames, () => {});

  const address = await addressFrom(client);

  expect(new URL(address).port).not.toBe(String(port));
  expect(await textAt(address)).toContain(TERMS);
});
