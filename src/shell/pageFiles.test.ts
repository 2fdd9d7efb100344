/*
 * Checks against real files in a temporary folder which local files a page can read and how a long
 * video is split. The tree is built once while the module loads, shared by both tests and removed
 * at the end.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { readLocalFile } from "./pageFiles.ts";

function headOfPng(width: number, height: number): Buffer {
  const head = Buffer.from("89504e470d0a1a0a0000000d49484452000000000000000008020000000000000000", "hex");
  head.writeUInt32BE(width, 16);
  head.writeUInt32BE(height, 20);
  return head;
}

const place = mkdtempSync(join(tmpdir(), "pictures-"));
const folder = join(place, "data");
mkdirSync(join(folder, "林 50%"), { recursive: true });
mkdirSync(`${folder}-of-others`);
// Each file holds its own path as text. The size of such a "picture" can't be read, which
// `readLocalFile` lets pass, hence the 200 for `a.png`.
for (const file of ["data/林 50%/a.png", "data/keys.json", "secret.png", "data-of-others/a.png"]) {
  writeFileSync(join(place, file), file);
}
// 20,000 × 20,000 is 4e8 pixels, above the limit of 1e8, though the file has only a few bytes.
writeFileSync(join(folder, "huge.png"), headOfPng(20_000, 20_000));
symlinkSync(join(place, "secret.png"), join(folder, "link.png"));
afterAll(() => rmSync(place, { recursive: true }));

// The way out is written as a template because `join` would resolve the ".." before the call.
test.each([
  ["a picture inside", join(folder, "林 50%/a.png"), 200],
  ["what is no picture", join(folder, "keys.json"), 404],
  ["a way out", `${folder}/../secret.png`, 404],
  ["a link that leads out", join(folder, "link.png"), 404],
  ["a folder whose name begins alike", `${folder}-of-others/a.png`, 404],
  ["one that would fill the memory", join(folder, "huge.png"), 404],
  ["nothing", join(folder, "none.png"), 404],
])("pages get pictures of the client's own folder only: %s", async (_, path, code) => {
  // Encodes each segment separately, which keeps the slashes and turns the "%" of the folder name
  // into "%25".
  const asked = `/local${path.split("/").map(encodeURIComponent).join("/")}`;
  expect((await readLocalFile(folder, asked, "Image")).code).toBe(code);
});

test("a long video is sent to the player in parts", async () => {
  const video = Buffer.alloc(2.5 * 1024 * 1024, "video");
  writeFileSync(join(folder, "long.webm"), video);
  const parts: Buffer[] = [];
  // Each request starts where the last part ended: at 0, 1 MiB and 2 MiB, the last giving 0.5 MiB.
  for (let from = 0; from < video.length; from += parts.at(-1)!.length) {
    const { code, headers, body } = await readLocalFile(folder, `/local${folder}/long.webm`, "Media", `bytes=${from}-`);
    expect(code).toBe(206);
    expect(headers["Content-Range"]).toBe(`bytes ${from}-${from + body.length - 1}/${video.length}`);
    parts.push(body);
  }
  expect(parts).toHaveLength(3);
  expect(Buffer.concat(parts).equals(video)).toBe(true);
  expect((await readLocalFile(folder, `/local${folder}/long.webm`, "Image")).code).toBe(404);
});
