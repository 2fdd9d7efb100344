/*
 * Checks how the text of a version is put together on each platform, with manifests that differ
 * only in build number and channel.
 */
import { expect, test } from "vitest";
import { type Manifest, versionText } from "./manifest.ts";

/**
 * Without a second argument the channel is empty, which means a general build.
 */
const build = (buildVersion: string | undefined, channelId = ""): Manifest => ({
  name: "Client",
  version: "2.7.1",
  description: "",
  build: { buildVersion, extraMetadata: { channelId, packageType: "common" } },
  disableGpuAccelerate: "0",
});

// On Linux the build number and channel are joined without a separator: "42" and "013" give
// "42013".
test.each([
  ["a generic Linux build has the bare version", build("42"), "linux", "2.7.1"],
  ["a channel's Linux build", build("42", "013"), "linux", "2.7.1.42013"],
  ["Windows", build("42", "013"), "win32", "2.7.1(42)"],
  ["macOS without a build number", build(undefined), "darwin", "2.7.1"],
] as const)("the text of a version: %s", (_, manifest, platform, text) => {
  expect(versionText(manifest, platform)).toBe(text);
});
