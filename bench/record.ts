/*
 * Measures how long a long forwarded record takes to open in its own window, and how evenly it
 * then scrolls. The record is written straight into the running client's organisation file, and
 * its card in the chat shows that the client has noticed it. Each round takes the hidden window in
 * waiting, double-clicks the card, waits for the first rows in that window and closes it. The last
 * round scrolls before closing.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { organisationIn } from "../e2e/app.ts";
import { CHEN, LIN, openChat, TOGETHER } from "../e2e/chatting.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import type { ForwardedMessage } from "../src/bridge/message.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { WindowType } from "../src/common/windowConfig.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { waitingPage } from "./parts/pool.ts";

const MESSAGES = 3000;
const ROUNDS = 10;
const AT_REST_AFTER_MS = 600;
const STEP_PX = 100;
const FRAMES = 600;
const LINES = [
  "今晚先停写，再切流量",
  "!file 割接方案.docx 2048",
  "收到[微笑]",
  "!location 南门停车场|青禾路 18 号|31.2|121.4",
];

/**
 * The time from the double click on a forwarded record of 3,000 messages to its first rows, and scrolling through them.
 */
export default async function record(): Promise<Figure[]> {
  const { app, page } = await startAs("linxiaoyu");
  await openChat(page, TOGETHER);
  const organisation = openOrganisation(organisationIn(app.dataDir));
  const id = organisation.commit((change) => {
    const contents = LINES.map((line) => contentWritten(change, line, []));
    const messages = Array.from({ length: MESSAGES }, (_, at): ForwardedMessage => {
      // The four contents repeat in turn: message 5 has the same content as message 1. Their
      // contentType becomes the field `type` of a forwarded message.
      const { contentType: type, ...content } = contents[at % contents.length]!;
      return {
        type,
        time: 1_790_000_000 + at * 60,
        sender: CHEN,
        uin: CHEN,
        saasUin: "",
        from: "陈志远",
        name: "陈志远",
        corpanyId: "",
        corpanyName: "",
        conversationId: TOGETHER,
        avatarUrl: "",
        showConvNickName: false,
        netStatus: 0,
        ...content,
      };
    });
    const forwardMessage = { title: "群聊的聊天记录", count: MESSAGES, isShareHistory: false, messages };
    const content = { contentType: ContentType.FORWARD, forwardMessage } as const;
    return post(change, { room: roomOf(TOGETHER, LIN), sender: CHEN, content, session: undefined });
  });
  organisation.close();
  // An attribute selector is used because a colon after # would be read as the start of a
  // pseudo-class.
  const card = page.locator(`[id="markId:${id}"]`);
  await card.waitFor();

  const times: number[] = [];
  let frames: number[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    // The page has to be known before the double click, since the watcher for the first rows is
    // started in it while it is still hidden.
    const viewer = await waitingPage(app);
    await sleep(AT_REST_AFTER_MS);
    // This is not awaited yet: the rows appear only after the double click, so waiting here would
    // never end.
    const painted = firstRows(viewer);
    const start = performance.now();
    card.dispatchEvent("dblclick");
    await painted;
    times.push(performance.now() - start);
    // Scrolling comes after the time is taken and before the window is closed, so it does not
    // affect the measured openings.
    if (round === ROUNDS) frames = await scrollDown(viewer);
    await page.evaluate((type) => ipcInvoke("invoke_window_manager", { closeWin: [type] }), WindowType.forwardWin);
  }
  await app.quit();
  return [
    { figure: "median", value: median(times.slice(1)), unit: "ms" },
    { figure: "first", value: times[0]!, unit: "ms" },
    { figure: "p99", value: quantile(frames, 0.99), unit: "ms" },
  ];
}

/** Frames are counted from the moment when the window is shown, because a hidden window has none. */
const firstRows = (viewer: Page) =>
  viewer.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const look = () => {
          const isThere = document.querySelector("[role=log] article") !== null;
          // Once a row is found, one more frame is awaited, so the promise resolves after the
          // frame that could paint the row.
          requestAnimationFrame(isThere ? () => resolve() : look);
        };
        look();
      }),
  );

const scrollDown = (viewer: Page): Promise<number[]> =>
  viewer.evaluate(
    ([count, step]) =>
      new Promise((resolve) => {
        const view = document.querySelector("[role=log]")!;
        const times: number[] = [];
        const move = (now: number) => {
          times.push(now);
          view.scrollTop += step;
          // 601 time stamps are collected, which give 600 durations. Stamps of 0, 16 and 50 would
          // give 16 and 34.
          if (times.length <= count) requestAnimationFrame(move);
          else resolve(times.slice(1).map((time, at) => time - times[at]!));
        };
        requestAnimationFrame(move);
      }),
    [FRAMES, STEP_PX] as const,
  );
