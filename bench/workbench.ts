import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { tab } from "../e2e/frame.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { addManyApps } from "../scripts/makeApps.ts";
import { quantile } from "../scripts/statistics.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { timeTo } from "./parts/painted.ts";
import { scrollDown } from "./parts/scrolling.ts";

const APPS = 300;
const AT_REST_AFTER_MS = 5000;
const CELL = "[role=tabpanel] section button";

/** Opens the workbench with 300 applications in 30 groups. */
export default async function workbench(): Promise<Figure[]> {
  const organisation = join(mkdtempSync(join(tmpdir(), "kelvo-apps-")), "organisation.db");
  const filled = openOrganisation(organisation);
  await addManyApps(filled, APPS);
  filled.close();

  const { app, page } = await startAs("linxiaoyu", { organisation });
  await page.waitForTimeout(AT_REST_AFTER_MS);
  const home = await timeTo(page, CELL, () => tab(page, "工作台").click());
  const frames = await scrollDown(page, CELL);
  await app.quit();
  return [
    { figure: "home", value: home, unit: "ms" },
    { figure: "p99", value: quantile(frames, 0.99), unit: "ms" },
    { figure: "longest", value: Math.max(...frames), unit: "ms" },
  ];
}
