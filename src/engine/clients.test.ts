/*
 * Runs engine clients as separate processes that share one database file and checks what survives
 * between them: the order of events, the catching up after a kill, and a stored setting. Commands
 * go to a child as JSON lines on its stdin; its stdout brings back answers, which settle the
 * waiting promises, and events, which collect in `heard`. Each test gets a fresh folder, and the
 * children must have exited before it is deleted.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

let folder: string;
let kills: (() => Promise<unknown>)[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-clients-"));
  kills = [];
});

afterEach(async () => {
  await Promise.all(kills.map((kill) => kill()));
  rmSync(folder, { recursive: true });
});

test("every client gets each change once, in the same order, within 200 ms", async () => {
  const [anna, ben] = [startClientProcess("anna"), startClientProcess("ben")];
  await Promise.all([anna.ready(), ben.ready()]);

  // Both clients announce at once in each round, so their writes compete. Each hears its own texts
  // too: 20 rounds of 2 make 40.
  for (let round = 0; round < 20; round++)
    await Promise.all([anna.announce(`anna ${round}`), ben.announce(`ben ${round}`)]);

  await vi.waitFor(() => expect([anna.heard.length, ben.heard.length]).toEqual([40, 40]));
  expect(new Set(anna.heard.map(({ text }) => text)).size).toBe(40);
  expect(ben.heard.map(({ text }) => text)).toEqual(anna.heard.map(({ text }) => text));
  expect(Math.max(...[...anna.heard, ...ben.heard].map(({ delay }) => delay))).toBeLessThan(200);
});

test("a client that was killed later gets what it has missed, and nothing twice", async () => {
  const anna = startClientProcess("anna");
  const ben = startClientProcess("ben");
  await Promise.all([anna.ready(), ben.ready()]);
  await anna.announce("heard");
  await vi.waitFor(() => expect(ben.heard).toHaveLength(1));
  // Without this wait the kill could come before ben's engine has finished with "heard", and the
  // next process might rightly get it again.
  await ben.ready();
  await ben.kill();
  for (const text of ["missed 1", "missed 2"]) await anna.announce(text);

  // The same name means the same folder, so this process continues from what the killed one had
  // stored.
  const benAgain = startClientProcess("ben");
  await benAgain.ready();
  // Marks the end: once it has arrived, a repeated "heard" or a missing text shows in the
  // comparison.
  await anna.announce("afterwards");

  await vi.waitFor(() => expect(benAgain.heard.at(-1)?.text).toBe("afterwards"));
  expect(benAgain.heard.map(({ text }) => text)).toEqual(["missed 1", "missed 2", "afterwards"]);
});

test("a setting is stored even if the client is killed right after the answer", async () => {
  const client = startClientProcess("anna");
  const value = JSON.stringify({ fontSize: 2 });
  await client.ask("features/setValue", { key: "ELECTRON_userSetting", value });
  await client.kill();

  const answer = await startClientProcess("anna").ask("features/getValue", { key: "ELECTRON_userSetting" });

  expect(JSON.parse(answer.data)).toEqual({ value });
});

function startClientProcess(name: string) {
  const script = fileURLToPath(new URL("./testing/clientProcess.ts", import.meta.url));
  const child = spawn(process.execPath, [script, join(folder, name), join(folder, "organisation.db")], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  // Listens from the start, so a second `kill`, as in `afterEach`, gets a promise already settled
  // instead of waiting forever.
  const ended = once(child, "exit");
  const heard: { text: string; delay: number }[] = [];
  const waiting: ((answer: { code: number; data: string }) => void)[] = [];
  createInterface({ input: child.stdout }).on("line", (line) => {
    const { answer, event, time } = JSON.parse(line);
    // Answers carry no id: the oldest question gets the first answer, so the process must answer
    // in order.
    if (answer) return waiting.shift()?.(JSON.parse(answer));
    const { text, sent } = JSON.parse(JSON.parse(event).eventData);
    heard.push({ text, delay: time - sent });
  });

  const ask = (command: string, args: object) =>
    new Promise<{ code: number; data: string }>((resolve) => {
      waiting.push(resolve);
      child.stdin.write(`${JSON.stringify({ command, argsText: JSON.stringify(args) })}\n`);
    });
  const kill = () => {
    child.kill("SIGKILL");
    return ended;
  };
  kills.push(kill);
  return {
    heard,
    ask,
    kill,
    /** Answered when the engine has finished everything before. */
    ready: () => ask("features/getValue", { key: "" }),
    announce: (text: string) =>
      ask("debug/pushEvent", { eventName: "test/said", eventData: { text, sent: Date.now() }, toAll: true }),
  };
}
