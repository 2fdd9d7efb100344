import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { readLocalPicture } from "./pageFiles.ts";

const place = mkdtempSync(join(tmpdir(), "pictures-"));
const folder = join(place, "data");
mkdirSync(join(folder, "林 50%"), { recursive: true });
mkdirSync(`${folder}-of-others`);
for (const file of ["data/林 50%/a.png", "data/keys.json", "secret.png", "data-of-others/a.png"]) {
  writeFileSync(join(place, file), file);
}
symlinkSync(join(place, "secret.png"), join(folder, "link.png"));
afterAll(() => rmSync(place, { recursive: true }));

test.each([
  ["a picture inside", join(folder, "林 50%/a.png"), 200],
  ["what is no picture", join(folder, "keys.json"), 404],
  ["a way out", `${folder}/../secret.png`, 404],
  ["a link that leads out", join(folder, "link.png"), 404],
  ["a folder whose name begins alike", `${folder}-of-others/a.png`, 404],
  ["nothing", join(folder, "none.png"), 404],
])("pages get pictures of the client's own folder alone: %s", async (_, path, code) => {
  const asked = `/local${path.split("/").map(encodeURIComponent).join("/")}`;
  expect((await readLocalPicture(folder, asked)).code).toBe(code);
});
