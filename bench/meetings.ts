import { tab } from "../e2e/frame.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median } from "../scripts/statistics.ts";
import type { UserId } from "../src/bridge/ids.ts";
import { MeetingStatus, MeetingType } from "../src/common/codes/meeting.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { addMeeting } from "../src/engine/meetings/changes.ts";
import { crowdedOrganisation } from "./parts/crowd.ts";
import { timeTo } from "./parts/painted.ts";

const MEETINGS = 1000;
const PEOPLE = 300;
const ROUNDS = 10;
const AT_REST_AFTER_MS = 5000;
const CROWDED = "全员大会";
const HOUR = 3600;
/** How long the workbench waits for a possible second click before it opens an application. */
const SECOND_CLICK_MS = 200;

/**
 * 1,000 meetings, the next one with 300 people: the time from the tab to the painted home page, and from a meeting's
 * card to its details.
 */
export default async function meetings(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation();
  fill(organisation);
  const { app, page } = await startAs("linxiaoyu", { organisation });
  await page.waitForTimeout(AT_REST_AFTER_MS);
  await tab(page, "工作台").click();
  const home: number[] = [];
  const details: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const app = page.locator("main").getByText("会议", { exact: true }).locator("visible=true").first();
    home.push(await timeTo(page, ".home .cards li dl", () => app.click()));
    const card = page.locator(".cards li", { hasText: CROWDED }).first();
    await page.waitForTimeout(500);
    details.push(await timeTo(page, "dialog .info .member:nth-of-type(299)", () => card.click()));
    await page.keyboard.press("Escape");
    await page.locator("dialog[open]").waitFor({ state: "detached" });
    await page.getByRole("tab", { name: "会议" }).getByRole("button").click();
  }
  await app.quit();
  return [
    { figure: "home", value: median(home) - SECOND_CLICK_MS, unit: "ms" },
    { figure: "detail", value: median(details), unit: "ms" },
  ];
}

function fill(file: string): void {
  const organisation = openOrganisation(file);
  const now = Math.floor(Date.now() / 1000);
  const people = organisation.rows<{ id: UserId }>`
    SELECT id FROM people WHERE status = 'member' AND account <> 'linxiaoyu' LIMIT ${PEOPLE - 1}`.map(({ id }) => id);
  const { id: lin } = organisation.row<{ id: UserId }>`SELECT id FROM people WHERE account = 'linxiaoyu'`!;
  organisation.commit((change) => {
    for (let number = 0; number < MEETINGS; number++) {
      const isFirst = number === 0;
      const beginTime = now + HOUR * (number + 1);
      const given = {
        topic: isFirst ? CROWDED : `例会 ${number}`,
        remark: "",
        beginTime,
        endTime: beginTime + HOUR,
        reminderTime: 0,
        userIds: isFirst ? people : people.slice(0, 5),
        isVideo: number % 2 === 0,
        mv_idlist: [],
        attach_list: [],
        type: MeetingType.StartFuture,
        status: MeetingStatus.Waiting,
      };
      addMeeting(change, lin, given, now);
    }
  });
  organisation.close();
}
