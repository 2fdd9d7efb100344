/** What becomes of meetings, calls and messages when the machine's clock is wrong for a moment. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { MeetingStatus } from "../src/common/codes/meeting.ts";
import { CHEN, LIN, TOGETHER } from "./chatting.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { hasInvitation, invitationIn } from "./invitations.ts";
import { signedIn, signedInBeside } from "./situations.ts";
import { open } from "./writing.ts";

const HOUR = 60 * 60;

/** A clock that can be set for single clients. The machine's own belongs to everybody on it. */
function clockOfItsOwn() {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-clock-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [ahead, preload] = [join(folder, "ahead"), join(folder, "preload.cjs")];
  writeFileSync(ahead, "0");
  writeFileSync(
    preload,
    `const { now } = Date; const { readFileSync } = require("node:fs");
    Date.now = () => now() + 1000 * Number(readFileSync(${JSON.stringify(ahead)}, "utf8"));`,
  );
  return {
    env: { NODE_OPTIONS: `--require=${preload}` },
    set: (seconds: number) => writeFileSync(ahead, String(seconds)),
  };
}

test("a machine clock that jumps ahead and back changes no times of messages, calls or meetings", async () => {
  const clock = clockOfItsOwn();
  const { app, page } = await signedIn(clock);
  const chen = await signedInBeside(app, "chenzhiyuan", clock);
  await ask(page, "debug/moveClock", { seconds: 0 }); // from now on both clients rely on their clock
  const now = Math.floor(Date.now() / 1000);
  const book = async (begins: number) => {
    const times = {
      beginTime: now + begins,
      endTime: now + begins + HOUR,
      reminderType: 1,
      reminderTime: 900,
    } as const;
    const others = { userIds: [CHEN], isVideo: false, mv_idlist: [], attach_list: [] };
    const { data } = await ask(page, "meeting/createAppointment", { topic: "评审", remark: "", ...times, ...others });
    return data.meetingId;
  };
  const meetings = [await book(3 * HOUR), await book(7.5 * HOUR)];
  await open(page, "陈志远");

  for (const jump of [8 * HOUR, -24 * HOUR]) {
    const asked = { conversationId: TOGETHER, userIds: [LIN, CHEN], voipType: 0 as const, roomId: 0 as const };
    const { roomId } = await ask(chen.page, "voip/createVoipRoom", asked);
    const invitation = await invitationIn(app);
    clock.set(jump);
    for (const text of ["钟不对", "也不对"]) {
      await page.waitForTimeout(1500);
      await ask(page, "message/sendMessage", { conversationId: TOGETHER, texts: [{ type: "text", content: text }] });
    }
    clock.set(0);
    await ask(page, "message/sendMessage", { conversationId: TOGETHER, texts: [{ type: "text", content: "对了" }] });
    expect(await invitation.getByRole("alertdialog").innerText()).toContain("陈志远");
    await ask(chen.page, "voip/closeVoipRoom", { roomId: roomId!, reason: 1 });
    await eventually(async () => expect(await hasInvitation(app)).toBe(false));
  }

  const newest = { conversationId: TOGETHER, count: 8, firstMessageId: "0", isNew: false } as const;
  const { messages } = (await ask(page, "message/getConversationMessages", newest)).data;
  for (const { sendTime } of messages) expect(Math.abs(sendTime - now)).toBeLessThan(HOUR / 2);
  for (const meeting_id of meetings) {
    expect((await ask(page, "meeting/detail", { meeting_id })).data.meetingStatus).toBe(MeetingStatus.Waiting);
  }
});
