import { spawn } from "node:child_process";
import { expect, onTestFinished, test } from "vitest";
import { resourceLine } from "./resourceMonitor.ts";

test("memory and processor time of all processes are logged", async () => {
  const figures = async () => {
    const found = /^\[memory\] cpu: ([\d.]+)% {2}wsTotal: (\d+)MB {3}wsPrivate: (\d+)MB$/.exec(await resourceLine());
    const [processor = 0, total = 0, own = 0] = found?.slice(1).map(Number) ?? [];
    return { processor, total, own };
  };
  const before = await figures();
  expect(before.total).toBeGreaterThan(before.own);
  const child = spawn(process.execPath, ["-e", "const held = Buffer.alloc(2e8, 1); for (;;) held[0]++"]);
  onTestFinished(() => void child.kill());
  await expect.poll(async () => (await figures()).own - before.own).toBeGreaterThan(180);
  expect((await figures()).processor).toBeGreaterThan(10);
});
