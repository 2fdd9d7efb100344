import { existsSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { offerUpdate } from "../../../scripts/offerUpdate.ts";
import type { UpdatePackageRequest } from "../../bridge/commands/features.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const content = Buffer.alloc(300_000, "kelvo");
const organisation = createOrganisation();
let client: Client;
let folder: string;

beforeAll(async () => {
  client = await organisation.client("new");
  folder = join(client.dataDir, "updateFile");
});
afterAll(() => organisation.close());

/** Offers a package, and answers with the request for it. */
async function offer(
  version: string,
  served: { sha256?: string; send?: Parameters<typeof offerUpdate>[1]["send"] } = {},
): Promise<UpdatePackageRequest> {
  const { send, ...described } = served;
  onTestFinished(await offerUpdate(organisation.file, { content, offer: { version, ...described }, send }));
  const { url } = (await client.ask("setting/getUpdateInfo")).data;
  const save_file_path = join(folder, `kelvo_${version}.deb`);
  return { file_url: url!, file_id: "", file_size: content.length, version, save_file_path };
}

const packages = () => (existsSync(folder) ? readdirSync(folder) : []);
const knownVersion = async () => (await client.ask("features/getValue", { key: "UpdateVersion" })).data.value;
const changed = Buffer.from(content).fill("K", 200_000, 200_001);

test.each<[string, Parameters<typeof offer>[1]]>([
  ["with one changed byte", { send: (answer) => answer.end(changed) }],
  ["that is cut off", { send: (answer) => answer.write(content.subarray(9), () => answer.destroy()) }],
  ["that is not the offered one", { sha256: "00".repeat(32) }],
])("a package %s is deleted completely", async (_, served) => {
  const request = await offer("9.1", served);
  expect((await client.ask("features/silentDownloadUpdatePackage", request)).code).toBe(1);
  expect([packages(), await knownVersion()]).toEqual([[], ""]);
});

test("the latest package is kept and found until somebody deletes it", async () => {
  await client.ask("features/downloadUpdatePackage", await offer("9.1"));
  const request = await offer("9.2");
  const { code, data } = await client.ask("features/downloadUpdatePackage", request);
  expect({ code, data }).toEqual({ code: 0, data: { fileLocalPath: request.save_file_path } });
  expect(packages()).toEqual(["kelvo_9.2.deb"]);
  expect(readFileSync(request.save_file_path).equals(content)).toBe(true);
  expect(client.heard("download/upgradePackageFinish").at(-1)).toEqual({ isOk: true, version: "9.2" });

  await client.ask("setting/resetCheckUpdateState");
  expect(await knownVersion()).toBe("9.2");
  rmSync(request.save_file_path);
  await client.ask("setting/resetCheckUpdateState");
  expect(await knownVersion()).toBe("");
});

test("packages are written into the update folder only, and downloaded from web addresses only", async () => {
  const request = await offer("9.1");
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

test("a new download replaces the running one, and can be cancelled", async () => {
  const request = await offer("9.3", { send: (answer) => answer.write(content.subarray(9)) });
  const isUnderWay = () => vi.waitFor(() => expect(packages()).toEqual(["kelvo_9.3.deb.part"]));
  const silent = client.ask("features/silentDownloadUpdatePackage", request);
  await isUnderWay();
  const wanted = client.ask("features/downloadUpdatePackage", request);
  expect((await silent).code).toBe(1);
  await isUnderWay();
  const { taskId } = client.heard("download/upgradePackageTask").at(-1)!;
  await client.ask("utils/abortTask", { taskId });
  expect((await wanted).code).toBe(1);
  expect(packages()).toEqual([]);
});
