/*
 * Checks that the version splits into three numbers, and that a build version which is absent or
 * no number becomes 0.
 */
import { expect, test } from "vitest";
import { manifest } from "../common/manifest.ts";
import { startRecord } from "./startRecord.ts";

test.each([
  ["42", 42],
  ["nightly", 0],
  [undefined, 0],
])("the engine gets the build %s as %d", (buildVersion, build) => {
  const given = { ...manifest, version: "2.7.91102", build: { ...manifest.build, buildVersion } };
  expect(startRecord(given, "/crashes").applicationVersion).toMatchObject({
    major: 2,
    minor: 7,
    revision: 91102,
    build,
  });
});
