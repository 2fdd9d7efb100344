/*
 * Checks the modes that closeOwnFolders leaves on a real temporary folder with an organisation's
 * file in it.
 */
import { chmodSync, mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { closeOwnFolders } from "./ownFolders.ts";

// Group and others keep their bits only where the folder or the file lets them write. With 755 and
// 664 the union is 775, so the group keeps its 5, others lose theirs, and 750 is left.
test.each([
  ["an administrator has made", 0o755, 0o644, 0o700],
  ["a group may look into", 0o750, 0o644, 0o700],
  ["a group shares", 0o2775, 0o664, 0o2770],
  ["everybody shares", 0o1777, 0o644, 0o1777],
  ["holds a file that a group shares", 0o755, 0o664, 0o750],
  ["is closed", 0o700, 0o600, 0o700],
])("a folder that %s, of mode %o with an organisation of %o, gets the mode %o", (_, before, ofFile, after) => {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-folder-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const organisationFile = join(folder, "organisation.db");
  writeFileSync(organisationFile, "");
  chmodSync(organisationFile, ofFile);
  chmodSync(folder, before);
  // The folder that does not exist comes first, to show that the loop still reaches the second.
  closeOwnFolders({ ownFolders: [join(folder, "missing"), folder], organisationFile });
  expect(statSync(folder).mode & 0o7777).toBe(after);
});
