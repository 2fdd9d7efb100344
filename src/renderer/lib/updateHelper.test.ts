/*
 * Checks which offered versions count as newer than a fixed running client, and which path their
 * packages get, with the bridge modules mocked.
 */
import { expect, test, vi } from "vitest";
import { type Manifest, manifest } from "../../common/manifest.ts";
import { getUpgradePackagePath, pushVersionIsBeyoundVersion } from "./updateHelper.ts";

// Any code other than 0 leaves the agency name empty, so the expected file name below is the one
// built without an agency.
vi.mock("../../bridge/ipcBridge.ts", () => ({ request: async () => ({ code: 1 }) }));
vi.mock("../../bridge/pageHelpers.ts", () => ({ ipcGetGlobalAttr: async () => "/home/lin/kelvo" }));

/**
 * Build 42 counts only against offers with four parts, or with three, which are read as build 0.
 */
const running: Manifest = { ...manifest, version: "2.7.91102", build: { ...manifest.build, buildVersion: "42" } };

test.each([
  ["2.7.91103", true],
  ["2.7.91102", false],
  ["2.7.91102.43", true],
  ["2.7.91102.42", false],
  ["2.6.99999.99", false],
  ["2.8", true],
  ["3", true],
  ["", false],
  ["9.9/../../x", false],
])("version %s is newer than 2.7.91102 build 42: %s", (version, expected) => {
  expect(pushVersionIsBeyoundVersion({ hasNewVersion: true, version }, running)).toBe(expected);
});

test.each([
  ["2.7.91103", "/home/lin/kelvo/updateFile/DezazIduze_2.7.91103.deb"],
  ["../../.profile", ""],
  ["2.7/../../x", ""],
  ["", ""],
])("the package of version %j has the path %j", async (version, path) => {
  expect(await getUpgradePackagePath(version)).toBe(path);
});
