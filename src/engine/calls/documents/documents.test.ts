/*
 * Tests the sharing of documents with three signed-in clients of one organisation: a presenter and
 * a viewer who share a call, and a stranger who is not in it. Each test starts in a new call with
 * the earlier news read away, and both members leave afterwards. Most tests give a command and
 * wait for the push that it leads to, because pages are made after the command has been answered.
 * The test of late pages calls the handler directly instead, with a small context that changes the
 * room at a chosen moment.
 */
import { existsSync, readdirSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import sharp from "sharp";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import type { Context } from "../../context.ts";
import { type Client, createOrganisation } from "../../testing/client.ts";
import { drawPdf } from "../../testing/drawPdf.ts";
import { documents } from "./commands.ts";

const ME = "20000001" as UserId;
const CHEN = "20000002" as UserId;
/**
 * Looks every 100 ms for up to a minute, because pages are made by a separate process.
 */
const SLOWLY = { timeout: 60_000, interval: 100 };

const organisation = createOrganisation();
let presenter: Client;
let viewer: Client;
let stranger: Client;
let roomId = "";

beforeAll(async () => {
  // Engines keep the environment with which they start. In this one there are no programs for office files.
  vi.stubEnv("PATH", organisation.folder);
  presenter = await organisation.signedIn("linxiaoyu");
  viewer = await organisation.signedIn("chenzhiyuan");
  stranger = await organisation.signedIn("hejingyi");
  // Only after the last engine has started, or that one would keep the usual environment and might
  // find a program for office files.
  vi.unstubAllEnvs();
});

beforeEach(async () => {
  const conversationId = `S:${ME}_${CHEN}` as ConversationId;
  const created = await presenter.ask("voip/createVoipRoom", {
    conversationId,
    userIds: [ME, CHEN],
    voipType: 0,
    roomId: 0,
  });
  // Set anew for each test. The tables below therefore use it, like the clients, inside functions:
  // when their rows are built it is still empty.
  roomId = created.roomId!;
  await viewer.ask("voip/enterVoipRoom", { roomId, reenter: false, deviceType: 64, isOpenVideo: false });
  // Reads away the pushes of creating and entering the call, so that a test which expects no news
  // sees only what it has caused itself.
  for (const client of [presenter, viewer]) await client.news();
});

afterEach(async () => {
  // A client may have left during the test. The answer is not looked at, so a refusal would not
  // fail anything.
  for (const client of [presenter, viewer]) await client.ask("voip/closeVoipRoom", { roomId, reason: 1 });
});

afterAll(() => organisation.close());

/**
 * Replaces a file of the same name, so several tests can use "plan.pdf" with different contents.
 */
function file(name: string, content: string | Buffer = ""): string {
  const path = join(organisation.folder, name);
  writeFileSync(path, content);
  return path;
}

/** The client's next push with this name. */
async function next<Name extends keyof Pushes>(client: Client, name: Name, cause: () => Promise<unknown>) {
  // Counted before the cause, because earlier tests may have left pushes with this name, and the
  // new one may arrive while the command is still running.
  const before = client.heard(name).length;
  await cause();
  await vi.waitFor(() => expect(client.heard(name).length).toBeGreaterThan(before), SLOWLY);
  return client.heard(name).at(-1)!;
}

/**
 * Resolves when the pages are made. Nothing is shown to the room by then; that takes
 * "voip/startShareDoc".
 */
const present = (filePath: string) =>
  next(presenter, "voip/docShareConvertFinish", () => presenter.ask("voip/docShareFromFile", { filePath }));

const fetchPages = (client: Client, startIndex: number, endIndex: number) =>
  next(client, "voip/docSharePageDownloadFinished", () =>
    client.ask("voip/docShareDownloadPage", { startIndex, endIndex }),
  );

test("every member of the call can get a document's pages, latecomers also the open one, and nobody else", async () => {
  const content = drawPdf(12);
  expect(await present(file("plan.pdf", content))).toEqual({ topic: "plan.pdf", pageCount: 12 });
  // The last progress must name the full size of the file on both sides.
  expect(presenter.heard("voip/docShareUploadProgress").at(-1)).toEqual({
    current: content.length,
    total: content.length,
  });
  // Making the pages must not tell the viewer anything before the presentation starts.
  expect(await viewer.news()).toEqual([]);

  const started = await next(viewer, "voip/docShareStarted", () =>
    presenter.ask("voip/startShareDoc", { topic: "plan.pdf" }),
  );
  expect(started).toEqual({ topic: "plan.pdf", shareUserId: ME, pageCount: 12 });
  await presenter.ask("voip/docShareJumpToPage", { pageIndex: 11 });
  const open = await next(viewer, "voip/docShareJumpToPage", async () => {
    const { images } = await fetchPages(viewer, 0, 9);
    expect(images.map(({ pageIndex }) => pageIndex)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
    expect(await sharp(images[0]!.path).metadata()).toMatchObject({ format: "jpeg", width: 1552, height: 2197 });
  });
  // Page 11 is the last of twelve and lies outside the fetched range of 0 to 9: the open page is
  // told whichever pages were asked for.
  expect(open).toEqual({ pageIndex: 11 });

  // The stranger has never been in the call, and the viewer is tried after leaving it. Both must
  // be refused, although the document is still presented.
  for (const client of [stranger, viewer]) {
    if (client === viewer) await viewer.ask("voip/closeVoipRoom", { roomId, reason: 1 });
    expect((await client.ask("voip/docShareDownloadPage", { startIndex: 0, endIndex: 0 })).code).not.toBe(0);
  }
});

test.each([
  ["stops", () => presenter.ask("voip/stopShareDoc", {})],
  ["leaves", () => presenter.ask("voip/closeVoipRoom", { roomId, reason: 1 })],
])("all pages are deleted when the presenter %s", async (_, end) => {
  await present(file("plan.pdf", drawPdf(3)));
  await presenter.ask("voip/startShareDoc", { topic: "plan.pdf" });
  const { images } = await fetchPages(viewer, 0, 2);
  await next(viewer, "voip/docShareStopped", end);
  // The paths are those that the viewer was given. The files may go a little later than the push
  // arrives, so this waits for them.
  await vi.waitFor(() => expect(images.some(({ path }) => existsSync(path))).toBe(false), SLOWLY);
  expect((await viewer.ask("voip/getDocShareInfo")).code).not.toBe(0);
});

test("a document that is cancelled while its pages are made is shown to nobody", async () => {
  // With 200 pages the conversion should still be running when the command to stop arrives.
  const filePath = file("plan.pdf", drawPdf(200));
  // Waits for the upload only. `present` would wait until the pages are finished, which is too
  // late to cancel them.
  await next(presenter, "voip/docShareUploadFinish", () => presenter.ask("voip/docShareFromFile", { filePath }));
  await presenter.ask("voip/stopShareDoc", {});
  // An empty folder shows that pages which were already made are gone as well.
  await vi.waitFor(() => expect(readdirSync(join(presenter.dataDir, "shared_documents"))).toEqual([]), SLOWLY);
  // Stopping has dropped the presenter's own document, so there is nothing left to start.
  expect((await presenter.ask("voip/startShareDoc", { topic: "plan.pdf" })).code).not.toBe(0);
  expect(await presenter.news()).not.toContain("voip/docShareConvertFinish");
  expect(await viewer.news()).toEqual([]);
});

test.each([
  ["notes.txt", () => Buffer.from("第一行\n".repeat(50)), 2],
  [
    "photo.png",
    () =>
      sharp({ create: { width: 40, height: 30, channels: 3, background: "red" } })
        .png()
        .toBuffer(),
    1,
  ],
  ["drawing.bmp", () => bitmap(), 1],
])("%s is converted into pages", async (name, content, pageCount) => {
  // Some contents are buffers and others promises of one; `await` takes both. The fifty lines of
  // text fill more than one page, while each picture makes exactly one.
  expect(await present(file(name, await content()))).toEqual({ topic: name, pageCount });
});

test.each([
  ["no document", 12, () => file("broken.pdf", "%PDF-1.4 and nothing else")],
  ["no picture", 12, () => file("broken.jpg", "nothing")],
  ["gone", 12, () => join(organisation.folder, "gone.pdf")],
  [
    "too large",
    45,
    () => {
      const path = file("large.pdf");
      // Lengthens the empty file to 1 GiB without writing that much content from the test.
      truncateSync(path, 2 ** 30);
      return path;
    },
  ],
  ["of too many pages", 45, () => file("long.pdf", drawPdf(501))],
])("a file that is %s is refused with its reason", async (_, code, path) => {
  // The path is made inside the cause, so the file is written only when its test runs.
  const failure = await next(presenter, "voip/docShareError", () =>
    presenter.ask("voip/docShareFromFile", { filePath: path() }),
  );
  // The code alone carries the reason here, as these refusals have no message.
  expect(failure).toEqual({ code, data: { message: "" } });
});

test("without the program for office files, the presenter is told what is missing", async () => {
  // An empty file is enough, because the refusal is about the missing program and not about the
  // content.
  const filePath = file("plan.docx");
  const failure = await next(presenter, "voip/docShareError", () =>
    presenter.ask("voip/docShareFromFile", { filePath }),
  );
  // The code is the same as for a broken file above; only the message tells the two apart.
  expect(failure).toEqual({ code: 12, data: { message: expect.stringContaining("LibreOffice") } });
});

test("a document that cannot be stored now is refused with the reason", async () => {
  const filePath = file("plan.pdf", drawPdf(1));
  const other = new DatabaseSync(organisation.file, { timeout: 30_000 });
  // Takes the write lock at once, so the engine cannot store the document. The timeout above lets
  // this connection wait up to 30 seconds for the lock if an engine is writing just then.
  other.exec("BEGIN IMMEDIATE");
  const refused = next(presenter, "voip/docShareError", () => presenter.ask("voip/docShareFromFile", { filePath }));
  // The lock is held until the refusal has arrived. Closing gives it up even if the waiting fails,
  // so that later tests can write again.
  expect(await refused.finally(() => other.close())).toEqual({ code: 41, data: { message: "" } });
});

test("late pages of a former document are not taken for those of the next one", async () => {
  const shown = (id: string) => {
    const document = JSON.stringify({ id, topic: id, pageCount: 3, page: 0 });
    return { id: roomId, type: 2, presenter: ME, document };
  };
  let room = shown("first");
  const push = vi.fn();
  // Answers tagged-template queries by their first piece of text. A query for the room gets the
  // current one; any other gets a picture and switches the room to the second document, as if the
  // presenter had changed it while a page was being fetched.
  const row = ([query]: readonly string[]) => {
    if (query?.includes("call_rooms")) return room;
    room = shown("second");
    return { picture: Buffer.alloc(1) };
  };
  const context = { me: CHEN, dataDir: organisation.folder, push, organisation: { row } };
  await documents["voip/docShareDownloadPage"]({ startIndex: 0, endIndex: 2 }, context as unknown as Context);
  // The handler began with "first" and finds "second" after fetching, so it must return without a
  // push.
  expect(push).not.toHaveBeenCalled();
});

/** A picture with a single blue pixel. */
function bitmap(): Buffer {
  // A pixel takes three bytes, and the format fills each row up to a multiple of four: 54 bytes
  // before the picture and 4 for its only row make 58.
  const bytes = Buffer.alloc(58);
  bytes.write("BM");
  for (const [place, value] of [
    [2, 58],
    [10, 54],
    [14, 40],
    [18, 1],
    [22, 1],
  ] as const)
    bytes.writeInt32LE(value, place);
  bytes.writeInt16LE(1, 26);
  bytes.writeInt16LE(24, 28);
  // Colours are stored in the order blue, green, red, so setting the first byte alone gives pure
  // blue.
  bytes[54] = 255;
  return bytes;
}
