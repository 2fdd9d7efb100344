/*
 * Writes the settings of each desktop into a temporary folder and passes `desktopClock` an
 * environment of its own, so that the result does not depend on the desktop that runs the tests.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { desktopClock } from "./desktopClock.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-clock-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

// The encoding or modifier after the language is cut off. "C" is no language, and gets 12 hours.
test.each([
  ["zh_CN.UTF-8", "24h"],
  ["en_US.UTF-8", "12h"],
  ["de_DE@euro", "24h"],
  ["C.UTF-8", "12h"],
])("without a setting of the desktop, %s has the clock of %s", async (LANG, format) => {
  expect(await desktopClock({ LANG })).toBe(format);
});

const PANEL = "xfce4/xfconf/xfce-perchannel-xml/xfce4-panel.xml";
const APPLETS = "plasma-org.kde.plasma.desktop-appletsrc";

test.each([
  ["XFCE", PANEL, '<property name="digital-time-format" type="string" value="%l:%M %p"/>', "12h"],
  ["XFCE", PANEL, '<property name="mode" type="uint" value="2"/>', "24h"],
  ["KDE", APPLETS, "[Configuration][Appearance]\nuse24hFormat=0\n", "12h"],
  ["KDE", APPLETS, "[Configuration][Appearance]\nuse24hFormat=1\n", "24h"],
  ["KDE", APPLETS, "[Configuration][Appearance]\nuse24hFormat=2\n", "24h"],
])("the clock of the panel of %s, by %s: %s", async (desktop, file, content, format) => {
  mkdirSync(dirname(join(folder, file)), { recursive: true });
  writeFileSync(join(folder, file), content);
  // This language alone would give 24 hours, so the rows with 12h prove that the panel comes
  // first.
  const env = { XDG_CURRENT_DESKTOP: desktop, XDG_CONFIG_HOME: folder, LANG: "zh_CN.UTF-8" };
  expect(await desktopClock(env)).toBe(format);
});

test("the clock follows the setting of GNOME", async () => {
  // Stands in for the real command, as its folder comes first in PATH, and prints its answer in
  // quotes.
  writeFileSync(join(folder, "gsettings"), `#!/bin/sh\necho "'$ANSWER'"\n`, { mode: 0o755 });
  const env = { XDG_CURRENT_DESKTOP: "ubuntu:GNOME", PATH: `${folder}:${process.env.PATH}` };
  // Each answer contradicts the language, so falling back on that would fail.
  expect(await desktopClock({ ...env, ANSWER: "12h", LANG: "zh_CN.UTF-8" })).toBe("12h");
  expect(await desktopClock({ ...env, ANSWER: "24h", LANG: "en_US.UTF-8" })).toBe("24h");
});
