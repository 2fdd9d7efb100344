/** Runs all benchmarks or those that are named, one after the other, so that none disturbs another. */
import { globSync } from "node:fs";
import { basename } from "node:path";
import { cleanUp } from "../e2e/app.ts";
import { startVirtualDisplay } from "./virtualDisplay.ts";

export interface Figure {
  figure: string;
  value: number;
  unit: "ms" | "x" | "requests" | "MB" | "MB/s";
}

const asked = process.argv.slice(2);
const known = globSync("bench/*.ts").map((file) => basename(file, ".ts"));
const unknown = asked.filter((name) => !known.includes(name));
// Names are checked before the display starts, so a mistyped one ends the run with nothing to
// stop.
if (unknown.length > 0) {
  console.error(`No benchmark is called ${unknown.join(", ")}. There are: ${known.join(", ")}.`);
  process.exit(1);
}

const display = await startVirtualDisplay();
// Set before the benchmarks are imported, so that programs they start inherit it.
process.env.DISPLAY = display.name;
for (const name of asked.length > 0 ? asked : known) {
  const { default: measure }: { default: () => Promise<Figure[]> } = await import(`../bench/${name}.ts`);
  for (const { figure, value, unit } of await measure()) {
    // One JSON object a line, with three significant digits: 1234.5 becomes 1230.
    console.log(JSON.stringify({ name, figure, value: Number(value.toPrecision(3)), unit }));
  }
  // Awaited before the next benchmark begins, so nothing overlaps.
  await cleanUp();
}
await display.stop();
