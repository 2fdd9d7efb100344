/*
 * Switches the start with the desktop on and off in a temporary home and looks at the link that
 * this leaves on the disk.
 */
import { existsSync, mkdtempSync, readlinkSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { serveAutoStart } from "./autoStart.ts";
import { fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";

const home = mkdtempSync(join(tmpdir(), "kelvo-"));

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

test("the program starts with the desktop until that is switched off", () => {
  // The folders are read when `serveAutoStart` is called, so they are set before.
  vi.stubEnv("XDG_DATA_HOME", join(home, "data"));
  vi.stubEnv("XDG_CONFIG_HOME", join(home, "config"));
  const table = createRequestTable();
  const log = vi.fn();
  serveAutoStart(table, log);
  const tell = (name: string) => table.message({ window: fakeWindow(1), kind: "own" }, name, []);
  const link = join(home, "config/autostart/kelvo.desktop");

  tell("openAutoStart");
  // Making a link that exists would fail, and the failure would be logged.
  tell("openAutoStart");
  expect(readlinkSync(link)).toBe(join(home, "data/applications/kelvo.desktop"));
  tell("closeAutoStart");
  tell("closeAutoStart");
  expect(existsSync(join(link, ".."))).toBe(true);
  // `existsSync` follows links and would miss one whose target is absent, as it is here.
  expect(() => readlinkSync(link)).toThrow();
  expect(log).not.toHaveBeenCalled();
});
