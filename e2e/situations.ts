/** Where a test begins. The client may have served an earlier test (`reuse.ts`); its data is always new. */
import { cpSync, mkdtempSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import type { Page } from "playwright-core";
import { inject, onTestFinished } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { newPort } from "../src/engine/sites/tables.ts";
import { type Client, startClient } from "../src/engine/testing/client.ts";
import { type App, type AppOptions, organisationIn, startApp } from "./app.ts";
import { hasKeys } from "./childWindows.ts";
import { renewedApp } from "./reuse.ts";
import { conversationsShow, signIn, startAs } from "./signIn.ts";
import type { Template } from "./templates.ts";

interface Options extends Pick<AppOptions, "env"> {
  /** Done to the organisation before the client sees it. */
  change?: (organisation: Organisation) => unknown;
}

export interface Situation {
  app: App;
  page: Page;
}

/** A client that has never been told of an organisation. */
export async function withoutServer(options?: Options): Promise<Situation> {
  const situation = await begin("withoutServer", options);
  await situation.page.locator("input:focus").waitFor();
  await hasKeys(situation.page);
  return situation;
}

/** A client that knows its organisation and waits for somebody to sign in. */
export async function atSignIn(options?: Options): Promise<Situation> {
  const situation = await begin("atSignIn", options);
  await situation.page.locator("#accountInput").waitFor();
  await hasKeys(situation.page);
  return situation;
}

/** Lin with her conversations before her. */
export async function signedIn(options?: Options): Promise<Situation> {
  const situation = await begin("signedIn", options);
  await conversationsShow(situation.page);
  await hasKeys(situation.page);
  return situation;
}

/** Somebody in a further client of this one's organisation. */
export async function signedInBeside(
  { dataDir }: App,
  account: string,
  options?: Pick<AppOptions, "env">,
): Promise<Situation> {
  const app = await newOrRenewed(options?.env, async (ownDir) => {
    cpSync(join(inject("runFolder"), "atSignIn", "engine.db"), join(ownDir, "engine.db"));
    // What the store writes first lies in a file beside it, by which clients hear of each other.
    for (const end of ["", "-wal"]) symlinkSync(organisationIn(dataDir) + end, organisationIn(ownDir) + end);
    return ownDir;
  });
  const page = app.mainPage();
  await page.locator("#accountInput").waitFor();
  await signIn(page, account);
  await conversationsShow(page);
  return { app, page };
}

interface Elsewhere extends Situation {
  /** Does something with the pointer, the keys and the windows there. */
  there<T>(act: () => Promise<T>): Promise<T>;
}

/** The same at another desk: on one display two people would move each other's pointer and see each other's windows. */
export async function signedInElsewhere({ dataDir }: App, account: string, size?: string): Promise<Elsewhere> {
  const display = await startVirtualDisplay(size);
  onTestFinished(display.stop);
  const there: Elsewhere["there"] = async (act) => {
    const here = process.env.DISPLAY;
    process.env.DISPLAY = display.name;
    return act().finally(() => {
      process.env.DISPLAY = here;
    });
  };
  const env = { DISPLAY: display.name };
  const situation = await startAs(account, { organisation: organisationIn(dataDir), env });
  await there(() => conversationsShow(situation.page));
  return { ...situation, there };
}

/** Somebody in the organisation of this client whose windows nobody would look at. */
export async function colleagueOf({ dataDir }: Pick<App, "dataDir">, account = "chenzhiyuan"): Promise<Client> {
  const colleague = await startClient(mkdtempSync(join(tmpdir(), "colleague-")), organisationIn(dataDir));
  onTestFinished(colleague.stop);
  await colleague.signIn(account);
  return colleague;
}

/** A new data folder, as a client leaves it. */
export function dataOf(template: Template): string {
  const dataDir = mkdtempSync(join(tmpdir(), "kelvo-"));
  fillWith(template, dataDir);
  return dataDir;
}

/** Each copy has its web sites on a port of its own, else those of tests that run beside each other would be mixed up. */
function fillWith(template: Template, dataDir: string): void {
  cpSync(join(inject("runFolder"), template), dataDir, { recursive: true });
  const organisation = new DatabaseSync(organisationIn(dataDir));
  organisation.prepare("UPDATE policies SET value = ? WHERE key = 'sitesPort'").run(String(newPort()));
  organisation.close();
}

async function begin(template: Template, { env, change }: Options = {}): Promise<Situation> {
  async function fill(dataDir: string): Promise<string> {
    fillWith(template, dataDir);
    if (change) {
      const organisation = openOrganisation(organisationIn(dataDir));
      await change(organisation);
      organisation.close();
    }
    return dataDir;
  }
  const app = await newOrRenewed(env, fill);
  return { app, page: app.mainPage() };
}

/** With the stores that `fill` puts into its folder. */
const newOrRenewed = async (env: Options["env"], fill: (dataDir: string) => Promise<string>): Promise<App> =>
  (await renewedApp(env, fill)) ??
  (await startApp({ env, dataDir: await fill(mkdtempSync(join(tmpdir(), "kelvo-"))) }));
