import { onTestFinished } from "vitest";
import { reportPlatform } from "../scripts/reportPlatform.ts";
import type { App } from "./app.ts";

/** Until the test ends, all pages of the client take this for another system. Calls begin only there. */
export async function onOtherSystem({ port }: App, platform: "Win32" | "MacIntel" = "Win32"): Promise<void> {
  onTestFinished(await reportPlatform(port, platform));
}
