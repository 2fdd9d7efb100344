import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { App } from "../e2e/app.ts";
import { ask } from "../e2e/engine.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { quantile } from "../scripts/statistics.ts";
import type { ConversationId } from "../src/bridge/ids.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { sendMessages } from "./send.ts";

const MB = 1024 * 1024;
const SIZE = 1024 * MB;
const LOOK_EVERY_MS = 100;
const TOGETHER = "S:20000001_20000002" as ConversationId;

interface Side {
  app: App;
  page: Page;
}

/** Sends a file of one gigabyte from one client to the other while both people go on writing. */
export default async function transfer(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-transfer-"));
  const path = join(folder, "film.bin");
  writeFileSync(path, "");
  truncateSync(path, SIZE);
  const organisation = join(folder, "organisation.db");
  const lin = await startAs("linxiaoyu", { organisation });
  const chen = await startAs("chenzhiyuan", { organisation });
  // The windows are moved apart, because a window that is covered completely is not painted.
  await chen.page.evaluate(() => ipcInvoke("invoke_current_window", { setPosition: [300, 200] }));
  for (const { page } of [lin, chen]) {
    await page.locator(`[role=option][id="${TOGETHER}"]`).click();
    await page.getByRole("textbox", { name: "输入消息" }).click();
    await sendMessages(page, "试", 10); // the first messages compile the page's code
  }

  const file = { name: "film.bin", path, size: SIZE };
  const { messageId } = (await ask(lin.page, "message/sendMessage", { conversationId: TOGETHER, file })).data;
  const received = async () => (await ask(chen.page, "message/getMessages", { messageIds: [messageId] })).data.messages;
  const up = await during(lin, chen, async () => {
    while ((await received()).length === 0) await sleep(LOOK_EVERY_MS);
  });
  const [message] = await received();
  if (message?.contentType !== ContentType.FILE) throw new Error("The file has not arrived");
  const asked = {
    messageId,
    fileId: message.fileId,
    fileName: file.name,
    fileSize: SIZE,
    isNeedDownloadProgress: true,
  };
  const down = await during(chen, lin, async () => {
    const { code } = await ask(chen.page, "message/downloadFile", asked);
    if (code !== 0) throw new Error(`The file cannot be fetched: ${code}`);
  });
  await Promise.all([lin.app.quit(), chen.app.quit()]);
  rmSync(folder, { recursive: true, force: true });
  return [
    { figure: "up", value: up.speed, unit: "MB/s" },
    { figure: "down", value: down.speed, unit: "MB/s" },
    { figure: "memory", value: Math.max(up.memory, down.memory), unit: "MB" },
    { figure: "own-text-p95", value: Math.max(up.own, down.own), unit: "ms" },
    { figure: "other-text-p95", value: Math.max(up.other, down.other), unit: "ms" },
  ];
}

/** Measures speed and memory of one client during the transfer, and how long its messages take. */
async function during(working: Side, other: Side, move: () => Promise<void>) {
  const rest = memoryOf(working.app);
  let most = rest;
  const watch = setInterval(() => {
    most = Math.max(most, memoryOf(working.app));
  }, 50);
  let isMoving = true;
  const began = performance.now();
  const moved = move().finally(() => {
    isMoving = false;
  });
  const write = async ({ page }: Side, word: string) => {
    const times: number[] = [];
    while (isMoving) times.push(...(await sendMessages(page, `${word}${times.length}-`, 1)));
    return quantile(times, 0.95);
  };
  const texts = Promise.all([write(working, "边传边说"), write(other, "那边也说")]);
  await moved;
  const seconds = (performance.now() - began) / 1000;
  const [own, others] = await texts;
  clearInterval(watch);
  return { speed: SIZE / MB / seconds, memory: (most - rest) / 1024, own, other: others };
}

/** The memory of the host process in KB, without the browser. */
function memoryOf({ pid }: App): number {
  return Number(/^Pss_Anon:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, "utf8"))?.[1]);
}
