/** Signs in with one client and copies its data after each step, so that tests can begin there. */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { backup, DatabaseSync } from "node:sqlite";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { type App, cleanUp, startApp } from "./app.ts";
import { nameOrganisation, signIn } from "./signIn.ts";

export type Template = "withoutServer" | "atSignIn" | "signedIn";

if (import.meta.main) await makeTemplates(process.argv[2]!);

/** Makes all templates. Each has its own folder inside this one. */
export async function makeTemplates(folder: string): Promise<void> {
  const display = await startVirtualDisplay();
  try {
    const app = await startApp({ env: { DISPLAY: display.name, KELVO_RESERVE: "none" } });
    const page = app.mainPage();
    const keep = (template: Template) => copyStores(app, join(folder, template));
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
}

async function copyStores({ dataDir }: App, to: string): Promise<void> {
  mkdirSync(to, { recursive: true });
  for (const name of ["engine.db", "organisation.db"]) {
    const store = new DatabaseSync(join(dataDir, name), { timeout: 10_000 });
    await backup(store, join(to, name));
    store.close();
  }
}
