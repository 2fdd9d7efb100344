/*
 * Prepares an organisation file, starts the app on it and takes all measurements in one session.
 * The steps build on each other: the directory tab is opened first, the teams are opened and
 * closed again, and the large department then stays open for the scrolling and for the update
 * events sent later from the message tab. The picker comes last and uses the department that was
 * added to the file before the start. Most times come from timeTo, which gets a CSS selector and
 * an action, so helpers here turn rows into selectors.
 */
import type { Locator, Page } from "playwright-core";
import { field, openChat, TOGETHER } from "../e2e/chatting.ts";
import { ask } from "../e2e/engine.ts";
import { tab } from "../e2e/frame.ts";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";
import { timeTo } from "./parts/painted.ts";
import { scrollDown } from "./parts/scrolling.ts";
import { type Word, wordsIn } from "./search.ts";

const PEOPLE = 50_000;
const TEAMS = 20;
const SEARCHES = 20;
const MESSAGES = 10;
const KEY_HELD_MS = 60;
/** A department with 10,000 people. */
const LARGE = "客户服务中心";
/** A department with 1,999 people. */
const PICKED = "联合项目部";
const ROWS = "[role=treeitem]";

/** A directory of 50,000 people: opening departments, searching, and choosing people. */
export default async function directory(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation(PEOPLE);
  makeDepartmentToPick(organisation);
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, "linxiaoyu");
  await waitForWholeList(page);

  const first = await timeTo(page, `${ROWS}[aria-level="2"]`, () => tab(page, "通讯录").click());
  const teams = await openTeams(page);
  const large = row(page, LARGE);
  // The id of a row is a path, and its last part is the number of the department: "7/42" gives 42.
  // It is read now because the row is out of sight once the message tab is open.
  const largeId = Number((await large.getAttribute("id"))?.split("/").at(-1));
  const opened = await timeTo(page, await childrenOf(large), () => large.click());
  const frames = await scrollDown(page, ROWS);
  const searches: number[] = [];
  for (const word of wordsIn(organisation, SEARCHES)) searches.push(await find(page, word));
  const sent = await sendMeanwhile(page, largeId);
  const picking = await pick(page);
  await app.quit();
  return [
    { figure: "first-rows", value: first, unit: "ms" },
    { figure: "open-median", value: median(teams), unit: "ms" },
    { figure: "open-10000", value: opened, unit: "ms" },
    { figure: "p99", value: quantile(frames, 0.99), unit: "ms" },
    { figure: "longest", value: Math.max(...frames), unit: "ms" },
    { figure: "search-median", value: median(searches), unit: "ms" },
    { figure: "send-meanwhile", value: Math.max(...sent), unit: "ms" },
    ...picking,
  ];
}

/** Adds a department that is exactly as large as a group may be, together with the person who creates the group. */
function makeDepartmentToPick(file: string): void {
  const organisation = openOrganisation(file);
  organisation.commit((change) => {
    // The new department hangs below the root of the company that the large department belongs to.
    change.run`
      INSERT INTO departments (id, company, parent, name, place)
      SELECT 999, company, id, ${PICKED}, -1 FROM departments WHERE parent IS NULL AND company = (
        SELECT company FROM departments WHERE name = ${LARGE})`;
    // The people stay in the large department and get a second membership that is not their main
    // one. Without an order, the database decides which 1,999 are taken.
    change.run`
      INSERT INTO members (department, person, job, is_main) SELECT 999, person, job, 0 FROM members
      WHERE department = (SELECT id FROM departments WHERE name = ${LARGE}) LIMIT 1999`;
  });
  organisation.close();
}

/**
 * The exact match keeps "1组" from also finding "11组". Rows that are not visible are left out, so
 * the picker's row is found even if the hidden directory has one of the same name.
 */
const row = (page: Page, name: string): Locator =>
  page.getByRole("treeitem").filter({ has: page.getByText(name, { exact: true }), visible: true });

/** The text of the row below this one. */
async function childrenOf(row: Locator): Promise<string> {
  // The slash at the end excludes the row itself and its neighbours: "7/4/" matches "7/4/1", but
  // neither "7/4" nor "7/42".
  return `[id^="${await row.getAttribute("id")}/"]:not(.note)`;
}

async function openTeams(page: Page): Promise<number[]> {
  // The order matters, because the inner department has no visible row until the outer one is
  // open.
  for (const name of ["华东分院", "软件工程部"]) await row(page, name).first().click();
  const times: number[] = [];
  for (let team = 1; team <= TEAMS; team++) {
    const folder = row(page, `${team}组`).first();
    times.push(await timeTo(page, await childrenOf(folder), () => folder.click()));
    // The second click closes the team again, so the next one opens in a tree of the same size.
    await folder.click();
  }
  // They are closed from the inside out. If the outer one were closed first, the row of the inner
  // one would no longer be visible to click.
  for (const name of ["软件工程部", "华东分院"]) await row(page, name).first().click();
  return times;
}

async function find(page: Page, { typed, names }: Word): Promise<number> {
  await page.keyboard.press("Control+f");
  const type = () => page.keyboard.type(typed, { delay: KEY_HELD_MS });
  return timeTo(page, `[aria-label="搜索结果"] ${ROWS} .user-name`, type, names);
}

/** Sends messages by Enter while the department changes, which is open in the hidden directory. */
async function sendMeanwhile(page: Page, departmentId: number): Promise<number[]> {
  await tab(page, "消息").click();
  await openChat(page, TOGETHER);
  await field(page).click();
  const times: number[] = [];
  for (let message = 0; message < MESSAGES; message++) {
    // The number makes each text unique, so an earlier message cannot be taken for the one just
    // sent.
    const text = `同时${message}`;
    await page.keyboard.insertText(text);
    // The event is pushed right before Enter, so that the work it causes competes with the
    // sending.
    await ask(page, "debug/pushEvent", {
      eventName: "profile/organizationUpdateEnd",
      eventData: { needReloadTree: false, isLimitDisplayOrganization: false, departmentIdList: [departmentId] },
    });
    times.push(await timeTo(page, "[role=log] article", () => page.keyboard.press("Enter"), [text]));
    await page.waitForTimeout(1000);
  }
  return times;
}

async function pick(page: Page): Promise<Figure[]> {
  await page.keyboard.press("Control+n");
  const department = row(page, PICKED);
  const id = await department.getAttribute("id");
  // Two conditions are joined in one selector: somebody is listed as chosen, and the department's
  // row has the given state. Taking one of 1,999 people out leaves 1,998, which turns the row from
  // "true" to "mixed". The id is matched as an attribute because it may contain slashes.
  const stateOf = (state: string) =>
    `body:has([aria-label="已选择的联系人"] [role=option]) [id="${id}"][aria-checked=${state}]`;
  const picked = await timeTo(page, stateOf("true"), () => department.locator(".tick").click());
  const first = page.getByRole("listbox", { name: "已选择的联系人" }).getByRole("option").first();
  const removed = await timeTo(page, stateOf("mixed"), () => first.getByRole("button").click());
  return [
    { figure: "pick-1999", value: picked, unit: "ms" },
    { figure: "take-out", value: removed, unit: "ms" },
  ];
}
