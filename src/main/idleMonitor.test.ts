import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PresenceCode } from "../common/codes/user.ts";
import { fakeWindow } from "./fakeShell.ts";
import { serveIdleMonitor } from "./idleMonitor.ts";
import { createRequestTable } from "./requestTable.ts";

const { online, offline, away } = PresenceCode;
const window = fakeWindow(1);
let told: number[];
let idle: number;
let happened: (presence: PresenceCode) => void;
let say: (name: string, ...args: unknown[]) => void;

beforeEach(() => {
  vi.useFakeTimers();
  [told, idle] = [[], 0];
  const table = createRequestTable();
  happened = serveIdleMonitor({ table, idleSeconds: async () => idle, tell: (presence) => told.push(presence) });
  say = (name, ...args) => table.message({ window, kind: "own" }, name, args);
});
afterEach(() => void vi.useRealTimers());

async function after(seconds: number): Promise<void> {
  idle = seconds;
  await vi.advanceTimersByTimeAsync(3000);
}

test("somebody who does nothing is reported as away once, and as present at the next input", async () => {
  say("monitorStart");
  await after(299);
  expect(told).toEqual([]);
  await after(300);
  await after(400);
  await after(0);
  expect(told).toEqual([away, online]);
  say("monitorOnConfigChanged", 60);
  await after(60);
  expect(told).toEqual([away, online, away]);
});

test("power events are used only while somebody is signed in", async () => {
  happened(away);
  say("monitorStart");
  happened(away);
  await after(0);
  expect(told).toEqual([away]);
  happened(online);
  say("monitorStop");
  happened(offline);
  await after(500);
  expect(told).toEqual([away, online]);
});

test("a monitor that starts while the machine is reported as offline stays off", async () => {
  say("monitorStart");
  happened(offline);
  say("monitorStart");
  happened(online);
  await after(500);
  expect(told).toEqual([offline]);
});
