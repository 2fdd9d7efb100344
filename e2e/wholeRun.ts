/** Around the whole run. */
import { chmodSync, cpSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { killWhatStays } from "./app.ts";
import { makeTemplates } from "./templates.ts";

declare module "vitest" {
  export interface ProvidedContext {
    /** Holds a folder for each template, and every temporary file of the run. */
    runFolder: string;
  }
}

export default async function begin({ provide }: TestProject): Promise<() => Promise<void>> {
  const runFolder = mkdtempSync(join(tmpdir(), "kelvo-"));
  chmodSync(runFolder, 0o711); // the client of another user has its data in it too
  const madeAhead = process.env.KELVO_TEMPLATES;
  if (madeAhead) cpSync(madeAhead, runFolder, { recursive: true });
  else await makeTemplates(runFolder);
  provide("runFolder", runFolder);
  return async () => {
    await killWhatStays(runFolder); // clients that still wait for a test end with their display
    rmSync(runFolder, { recursive: true, maxRetries: 5 });
  };
}
