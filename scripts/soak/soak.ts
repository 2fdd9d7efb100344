/** Uses the client for a long time and prints each minute what it holds. Whatever keeps growing is a fault. */
import { setTimeout as sleep } from "node:timers/promises";
import { parseArgs } from "node:util";
import { cleanUp } from "../../e2e/app.ts";
import { start } from "../../e2e/chatting.ts";
import { openOrganisation } from "../../src/engine/data/organisation.ts";
import { createOrganisation } from "../../src/engine/testing/client.ts";
import { addChats } from "../makeChats.ts";
import { median } from "../statistics.ts";
import { startVirtualDisplay } from "../virtualDisplay.ts";
import { type Sample, sample, stopRecordingLoads } from "./sample.ts";
import { comeToRest, DOINGS } from "./use.ts";

const { values: options } = parseArgs({
  options: {
    minutes: { type: "string", default: "60" },
    haste: { type: "string", default: "1" },
    only: { type: "string", multiple: true, default: Object.keys(DOINGS) },
  },
});
const MINUTE_MS = 60_000;

const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;
const organisation = createOrganisation();
try {
  const filled = openOrganisation(organisation.file);
  addChats(filled, "linxiaoyu", { conversations: 300, messages: 5000 });
  filled.close();
  printTrend(await live());
} finally {
  await cleanUp();
  await organisation.close();
  await display.stop();
}

async function live(): Promise<Sample[]> {
  const colleague = await organisation.signedIn("chenzhiyuan");
  const { app, page } = await start("linxiaoyu", { organisation: organisation.file });
  await stopRecordingLoads(page);
  const complain = (where: string, error: Error) => {
    console.error(`${where}: ${error.message}`);
    process.exitCode = 1;
  };
  page.on("pageerror", (error) => complain("page", error));
  const pause = (ms: number) => sleep(ms / Number(options.haste));
  const samples: Sample[] = [];
  const began = performance.now();
  const minutes = () => Math.floor((performance.now() - began) / MINUTE_MS);

  for (let round = 1, sampledAt = 0; sampledAt < Number(options.minutes); round++) {
    for (const name of options.only) {
      await DOINGS[name]!({ app, page, colleague, round, pause }).catch((error) => complain(name, error));
      await pause(1000);
    }
    if (minutes() === sampledAt) continue;
    sampledAt = minutes();
    await comeToRest(page).catch((error) => complain("rest", error));
    samples.push(await sample(app));
    console.log(JSON.stringify({ minute: sampledAt, round, ...samples.at(-1) }));
  }
  return samples;
}

/** The first sixth loads code and fills caches: the second is held against the last. */
function printTrend(samples: Sample[]): void {
  const sixth = Math.max(1, Math.floor(samples.length / 6));
  const typical = (some: Sample[], name: string) => median(some.map((figures) => figures[name] ?? 0));
  for (const figure of Object.keys(samples.at(-1) ?? {})) {
    const [early, late] = [samples.slice(sixth, 2 * sixth), samples.slice(-sixth)].map((some) => typical(some, figure));
    console.log(JSON.stringify({ figure, early, late }));
  }
}
