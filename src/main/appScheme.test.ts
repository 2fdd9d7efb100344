/*
 * Checks a round trip: registerAppScheme writes a desktop entry, the test splits its Exec line
 * into arguments, and readOptions has to get the same options from them.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { registerAppScheme } from "./appScheme.ts";
import { readOptions } from "./options.ts";

test("a start from the desktop's menu, or by a link, leads to the organisation that the client uses", () => {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true });
  });
  vi.stubEnv("XDG_DATA_HOME", home);
  vi.stubEnv("PATH", home); // what would change the desktop's settings is not found there
  const options = readOptions(["--organisation", "/srv/our team/50%/organisation.db"], process.env);
  registerAppScheme(options, () => {});

  const entry = readFileSync(join(home, "applications/kelvo.desktop"), "utf8");
  // The first two words, the runtime and the main script, are skipped. A quoted word keeps its
  // spaces and loses its quotes, and "%%" becomes "%", so "/srv/our team/50%%/organisation.db"
  // turns back into the path above.
  const [, , ...args] = [.../^Exec=(.*)$/m.exec(entry)![1]!.matchAll(/"([^"]*)"|\S+/g)].map(([all, quoted]) =>
    (quoted ?? all).replaceAll("%%", "%"),
  );
  expect(readOptions(args, process.env)).toEqual(options);
});
