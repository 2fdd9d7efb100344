/*
 * Runs the start script with DISPLAY empty and expects status 1 and a single line of error output
 * within 20 seconds.
 */
import { spawnSync } from "node:child_process";
import { expect, test } from "vitest";

test("on a Wayland desktop without XWayland the client says what is missing and does not start", () => {
  const env = { ...process.env, DISPLAY: "", WAYLAND_DISPLAY: "wayland-0" };
  const { status, stderr } = spawnSync("sh", ["scripts/start.sh"], { env, encoding: "utf8", timeout: 20_000 });
  expect([status, stderr]).toEqual([1, expect.stringMatching(/^.*XWayland.*\n$/)]);
});
