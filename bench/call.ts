import { setTimeout as sleep } from "node:timers/promises";
import { type App, organisationIn, processesOf } from "../e2e/app.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import type { ConversationId } from "../src/bridge/ids.ts";
import { settledMemory } from "./memory.ts";
import { coresDuring } from "./parts/cores.ts";
import { isShown, pageWith } from "./parts/pages.ts";
import { waitingPage } from "./parts/pool.ts";

const CALLS = 30;
/** The number of calls after which all code for calls is loaded. */
const USED_TO_IT = 3;
const TALK_MS = 10_000;
const TOGETHER = "S:20000001_20000002" as ConversationId;

/**
 * Two people start video calls again and again. Measures how soon they see each other, what a call costs, and what
 * remains in memory afterwards.
 */
export default async function call(): Promise<Figure[]> {
  const { app: lin } = await startAs("linxiaoyu");
  const { app: chen } = await startAs("chenzhiyuan", { organisation: organisationIn(lin.dataDir) });
  // The windows are moved apart, because a window that is covered completely is not painted.
  await chen.mainPage().evaluate(() => ipcInvoke("invoke_current_window", { setPosition: [900, 300] }));
  const waiting = await waitingPage(chen);
  await waiting.context().addInitScript(noteFirstPicture);
  await waiting.evaluate(noteFirstPicture);
  const clients = [lin, chen];

  const times: number[] = [];
  let cores = 0;
  let before: Kept[] = [];
  for (let round = 1; round <= CALLS; round++) {
    times.push(await answerTime(lin, chen));
    if (round === USED_TO_IT) cores = Math.max(...(await coresDuring(clients, TALK_MS)));
    await hangUp(lin, chen);
    if (round === USED_TO_IT) before = await Promise.all(clients.map(kept));
  }
  const after = await Promise.all(clients.map(kept));
  for (const { quit } of clients) await quit();
  const growth = (of: keyof Kept) => Math.max(...after.map((client, at) => client[of] / before[at]![of]));
  return [
    { figure: "median", value: median(times), unit: "ms" },
    { figure: "p95", value: quantile(times, 0.95), unit: "ms" },
    { figure: "cores", value: cores, unit: "x" },
    { figure: "memory-after-30", value: growth("memory"), unit: "x" },
    { figure: "processes-after-30", value: growth("processes"), unit: "x" },
  ];
}

/** The time from accepting the call to the first painted picture of the other person. */
async function answerTime(lin: App, chen: App): Promise<number> {
  const params = { convId: TOGETHER, meetingType: 1 } as const;
  await lin.mainPage().evaluate(async (params) => {
    const opened = await ipcInvoke("invoke_window_manager", { showVoipWin: [{ params }] });
    ipcSend("setVoipWinId", Reflect.get(opened as object, "showVoipWin"));
  }, params);
  const invitation = await pageWith(chen, "[role=alertdialog]");
  await waitingPage(chen); // the time until a person accepts is enough to prepare the next window
  const accepted = Date.now();
  await invitation
    .getByRole("button", { name: "接听", exact: true })
    .evaluate((button: HTMLElement) => button.click())
    .catch(() => {}); // the window closes with the click
  const seen = await (await pageWith(chen, "#bigone")).waitForFunction(() => Reflect.get(globalThis, "firstPicture"));
  return ((await seen.jsonValue()) as number) - accepted;
}

/** Runs in each window and notes when the other person is first visible in it. */
function noteFirstPicture(): void {
  const untouched = document.createElement("canvas").width;
  const look = () => {
    const picture = document.querySelector<HTMLCanvasElement>("#bigone");
    if (!picture || picture.width === untouched) return void requestAnimationFrame(look);
    // the frame has been painted by then
    requestAnimationFrame(() => Reflect.set(globalThis, "firstPicture", Date.now()));
  };
  look();
}

async function hangUp(lin: App, chen: App): Promise<void> {
  const byLin = await pageWith(lin, "#bigone");
  await byLin.getByRole("main").getByRole("button", { name: "挂断", exact: true }).click();
  for (const { pages } of [lin, chen]) while (await isShown(pages(), "#bigone")) await sleep(50);
}

interface Kept {
  memory: number;
  processes: number;
}

async function kept(client: App): Promise<Kept> {
  const devtools = await client.mainPage().context().newCDPSession(client.mainPage());
  await devtools.send("HeapProfiler.collectGarbage");
  await devtools.detach();
  return { memory: await settledMemory(client.dataDir), processes: processesOf(client.dataDir).length };
}
