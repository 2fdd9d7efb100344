/** Runs once before and after all test files. */
import { spawnSync } from "node:child_process";
import { chmodSync, cpSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { killWhatStays } from "./app.ts";
import { makeTemplates } from "./templates.ts";

declare module "vitest" {
  export interface ProvidedContext {
    /** The folder for the templates and all temporary files of this run. */
    runFolder: string;
  }
}

export default async function begin({ provide }: TestProject): Promise<() => Promise<void>> {
  // Clients run from a build, which would otherwise lack what was changed since.
  const { status } = spawnSync("flock", [".", "node", "scripts/prepare.mjs", "build"], { stdio: "inherit" });
  if (status !== 0) throw new Error("The client cannot be built");
  const runFolder = mkdtempSync(join(tmpdir(), "kelvo-"));
  chmodSync(runFolder, 0o711); // clients of another user have their data in it too
  const madeAhead = process.env.KELVO_TEMPLATES;
  if (madeAhead) cpSync(madeAhead, runFolder, { recursive: true });
  else await makeTemplates(runFolder);
  provide("runFolder", runFolder);
  return async () => {
    await killWhatStays(runFolder); // reused clients that still run end with their display
    rmSync(runFolder, { recursive: true, maxRetries: 5 });
  };
}
