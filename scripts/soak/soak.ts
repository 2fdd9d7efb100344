/** Uses the client for a long time and prints each minute what it holds. A figure that keeps growing shows a fault. */
import { setTimeout as sleep } from "node:timers/promises";
import { parseArgs } from "node:util";
import { cleanUp } from "../../e2e/app.ts";
import { startAs } from "../../e2e/signIn.ts";
import { openOrganisation } from "../../src/engine/data/organisation.ts";
import { createOrganisation } from "../../src/engine/testing/client.ts";
import { addChats } from "../makeChats.ts";
import { startVirtualDisplay } from "../virtualDisplay.ts";
import { type Moment, printReport } from "./report.ts";
import { held, kept, PROBED, processorSeconds } from "./sample.ts";
import { comeToRest, DOINGS } from "./use.ts";

const { values: options } = parseArgs({
  options: {
    minutes: { type: "string", default: "60" },
    // The browser keeps the pixels of a picture for about five minutes after it was last drawn.
    rest: { type: "string", default: "7" },
    haste: { type: "string", default: "1" },
    only: { type: "string", multiple: true, default: Object.keys(DOINGS) },
  },
});
const MINUTE_MS = 60_000;
const MINUTES = Number(options.minutes);
/**
 * The minutes at which a garbage collection is forced: once everything has been done for the first time, and after each
 * quarter.
 */
const MARKS = [2, ...[1, 2, 3, 4].map((quarter) => Math.floor((quarter * MINUTES) / 4))];

const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;
const organisation = createOrganisation();
try {
  const filled = openOrganisation(organisation.file);
  addChats(filled, "linxiaoyu", { conversations: 300, messages: 5000 });
  filled.close();
  await live();
} finally {
  await cleanUp();
  await organisation.close();
  await display.stop();
}

async function live(): Promise<void> {
  const colleague = await organisation.signedIn("chenzhiyuan");
  const { app, page } = await startAs("linxiaoyu", { organisation: organisation.file, env: PROBED });
  await kept(app); // the first collection needs some megabytes itself, which would look like growth
  const complain = (where: string, error: Error) => {
    console.error(`${where}: ${error.message}`);
    process.exitCode = 1;
  };
  page.on("pageerror", (error) => complain("page", error));
  const pause = (ms: number) => sleep(ms / Number(options.haste));
  const moments: Moment[] = [];
  const marked: Moment[] = [];
  const began = performance.now();
  const minutes = () => Math.floor((performance.now() - began) / MINUTE_MS);
  let last = { minute: 0, round: 0, seconds: processorSeconds(app) };

  for (let round = 1; last.minute < MINUTES; round++) {
    for (const name of options.only) {
      await DOINGS[name]!({ app, page, colleague, round, pause }).catch((error) => complain(name, error));
      await pause(1000);
    }
    const minute = minutes();
    if (minute === last.minute) continue;
    const work = { "cpu-s-per-round": (processorSeconds(app) - last.seconds) / (round - last.round) };
    await comeToRest(page).catch((error) => complain("rest", error));
    const isMarked = MARKS.some((mark) => last.minute < mark && mark <= minute);
    const moment = { minute, figures: { ...(await held(app)), ...work, ...(isMarked && (await kept(app))) } };
    moments.push(moment);
    if (isMarked) marked.push(moment);
    console.log(JSON.stringify({ minute, round, ...moment.figures }, rounded));
    last = { minute, round, seconds: processorSeconds(app) };
  }

  await sleep(Number(options.rest) * MINUTE_MS);
  if (!printReport(moments, marked, { ...(await held(app)), ...(await kept(app)) })) process.exitCode = 1;
}

function rounded(_: string, value: unknown): unknown {
  return typeof value === "number" ? Math.round(value * 10) / 10 : value;
}
