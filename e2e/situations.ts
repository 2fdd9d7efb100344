/**
 * The starting points of tests. The client may have been used by an earlier test (`reuse.ts`), but its data is always
 * new.
 */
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
  /** Changes the organisation's file before the client reads it. */
  change?: (organisation: Organisation) => unknown;
}

export interface Situation {
  app: App;
  page: Page;
}

/** A client that does not know its organisation yet. */
export async function withoutServer(options?: Options): Promise<Situation> {
  const situation = await begin("withoutServer", options);
  await situation.page.locator("input:focus").waitFor();
  await hasKeys(situation.page);
  return situation;
}

/** A client that knows its organisation and shows the sign-in page. */
export async function atSignIn(options?: Options): Promise<Situation> {
  const situation = await begin("atSignIn", options);
  await situation.page.locator("#accountInput").waitFor();
  await hasKeys(situation.page);
  return situation;
}

/** A client in which Lin is signed in and sees her conversations. */
export async function signedIn(options?: Options): Promise<Situation> {
  const situation = await begin("signedIn", options);
  await conversationsShow(situation.page);
  await hasKeys(situation.page);
  return situation;
}

/** A further client of the same organisation, with another person signed in. */
export async function signedInBeside(
  { dataDir }: App,
  account: string,
  options?: Pick<AppOptions, "env">,
): Promise<Situation> {
  const app = await newOrRenewed(options?.env, async (ownDir) => {
    cpSync(join(inject("runFolder"), "atSignIn", "engine.db"), join(ownDir, "engine.db"));
    // New content of the database is first written to a second file, by which clients notice changes. So both files are
    // linked.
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
  /** Uses the pointer, the keyboard and the windows of that display. */
  there<T>(act: () => Promise<T>): Promise<T>;
}

/**
 * Like `signedInBeside`, but on a display of its own. On a shared one the two people would move the same pointer and
 * see each other's windows.
 */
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

/** A colleague's client, for tests that do not look at its windows. */
export async function colleagueOf({ dataDir }: Pick<App, "dataDir">, account = "chenzhiyuan"): Promise<Client> {
  const colleague = await startClient(mkdtempSync(join(tmpdir(), "colleague-")), organisationIn(dataDir));
  onTestFinished(colleague.stop);
  await colleague.signIn(account);
  return colleague;
}

/** A new data folder with a copy of this template. */
export function dataOf(template: Template): string {
  const dataDir = mkdtempSync(join(tmpdir(), "kelvo-"));
  fillWith(template, dataDir);
  return dataDir;
}

/** Copies the template. The web sites of each copy have their own port, because tests run in parallel. */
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

/** A new or reused client with the data that `fill` writes into its folder. */
const newOrRenewed = async (env: Options["env"], fill: (dataDir: string) => Promise<string>): Promise<App> =>
  (await renewedApp(env, fill)) ??
  (await startApp({ env, dataDir: await fill(mkdtempSync(join(tmpdir(), "kelvo-"))) }));
