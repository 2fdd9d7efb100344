/** Around the whole run: one client is led through the sign-in, and its engine's stores are copied at each step. */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { backup, DatabaseSync } from "node:sqlite";
import type { TestProject } from "vitest/node";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { type App, cleanUp, killWhatStays, startApp } from "./app.ts";

import { nameOrganisation, signIn } from "./signIn.ts";

export type Template = "withoutServer" | "atSignIn" | "signedIn";

declare module "vitest" {
  export interface ProvidedContext {
    /** Holds a folder for each template, and every temporary file of the run. */
    runFolder: string;
  }
}

export default async function makeTemplates({ provide }: TestProject): Promise<() => Promise<void>> {
  const runFolder = mkdtempSync(join(tmpdir(), "kelvo-"));
  const display = await startVirtualDisplay();
  try {
    const app = await startApp({ env: { DISPLAY: display.name, KELVO_RESERVE: "none" } });
    const page = app.mainPage();
    const keep = (template: Template) => copyStores(app, join(runFolder, template));
    await page.getByLabel("组织机构域").waitFor();
    await keep("withoutServer");
    await nameOrganisation(page);
    await keep("atSignIn");
    await signIn(page, "linxiaoyu");
    await page.getByRole("option").first().waitFor();
    await app.quit();
    await keep("signedIn");
  } finally {
    await cleanUp();
    await display.stop();
  }
  provide("runFolder", runFolder);
  return async () => {
    await killWhatStays(runFolder); // clients that still wait for a test end with their display
    rmSync(runFolder, { recursive: true, maxRetries: 5 });
  };
}

async function copyStores({ dataDir }: App, to: string): Promise<void> {
  mkdirSync(to);
  for (const name of ["engine.db", "organisation.db"]) {
    const store = new DatabaseSync(join(dataDir, name), { timeout: 10_000 });
    await backup(store, join(to, name));
    store.close();
  }
}
