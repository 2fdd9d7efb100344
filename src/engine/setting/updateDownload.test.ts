import { createHash } from "node:crypto";
import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const PACKAGE = Buffer.alloc(300_000, "kelvo");
const organisation = createOrganisation();
let client: Client;
let server: Server;
let request: { file_url: string; file_id: string; file_size: number; version: string; save_file_path: string };

beforeAll(async () => {
  client = await organisation.client("new");
  server = createServer(({ url }, answer) => {
    if (url === "/endless") answer.write(PACKAGE);
    else answer.end(PACKAGE);
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
});

afterAll(async () => {
  server.closeAllConnections();
  server.close();
  await organisation.close();
});

beforeEach(() => {
  const { port } = server.address() as AddressInfo;
  request = {
    file_url: `http://127.0.0.1:${port}/kelvo.deb`,
    file_id: "",
    file_size: PACKAGE.length,
    version: "9.1",
    save_file_path: join(client.dataDir, "updateFile", "kelvo_9.1.deb"),
  };
});

function offer(sha256: string): void {
  const file = openOrganisation(organisation.file);
  const update = JSON.stringify({ version: "9.1", sha256 });
  file.commit((change) => change.run`UPDATE policies SET value = ${update} WHERE key = 'update'`);
  file.close();
}

test("a package is kept only when it is the one that was offered", async () => {
  offer("00".repeat(32));
  expect((await client.ask("features/silentDownloadUpdatePackage", request)).code).toBe(1);
  expect(readdirSync(join(client.dataDir, "updateFile"))).toEqual([]);

  offer(createHash("sha256").update(PACKAGE).digest("hex"));
  const { code, data } = await client.ask("features/downloadUpdatePackage", request);
  expect({ code, data }).toEqual({ code: 0, data: { fileLocalPath: request.save_file_path } });
  expect(readFileSync(request.save_file_path).equals(PACKAGE)).toBe(true);
  expect((await client.ask("features/getValue", { key: "UpdateVersion" })).data.value).toBe("9.1");
  expect(client.heard("download/upgradePackageFinish")).toEqual([{ isOk: true, version: "9.1" }]);

  const remembered = async () => {
    await client.ask("setting/resetCheckUpdateState");
    return (await client.ask("features/getValue", { key: "UpdateVersion" })).data.value;
  };
  expect(await remembered()).toBe("9.1");
  rmSync(request.save_file_path);
  expect(await remembered()).toBe("");
});

test("nothing leaves the update folder, and only the web is asked", async () => {
  for (const change of [
    { version: "../9.1" },
    { version: "" },
    { save_file_path: join(client.dataDir, "engine.db") },
    { save_file_path: `${client.dataDir}/updateFile/../engine.db` },
    { file_url: `file://${client.dataDir}/engine.db` },
  ]) {
    const { code } = await client.ask("features/silentDownloadUpdatePackage", { ...request, ...change });
    expect(code, JSON.stringify(change)).toBe(1);
  }
});

test("a download can be given up", async () => {
  const save_file_path = join(client.dataDir, "updateFile", "kelvo_9.2.deb");
  const file_url = request.file_url.replace("kelvo.deb", "endless");
  const answer = client.ask("features/downloadUpdatePackage", { ...request, version: "9.2", save_file_path, file_url });
  await vi.waitFor(() => expect(existsSync(`${save_file_path}.part`)).toBe(true));
  const { taskId } = client.heard("download/upgradePackageTask").at(-1)!;
  await client.ask("utils/abortTask", { taskId });
  expect((await answer).code).toBe(1);
  expect(existsSync(`${save_file_path}.part`)).toBe(false);
});
