/** A person's own browser, which is no part of a client. */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pass } from "node:timers/promises";
import { expect, onTestFinished } from "vitest";
import { startBrowser } from "../src/shell/browserProcess.ts";
import { eventually } from "./eventually.ts";

/** Service workers in it are left alone: one that is looked into would not end. */
export async function openBrowser(firstPage: string) {
  const browser = startBrowser({
    profileDir: mkdtempSync(join(tmpdir(), "browser-")),
    firstPage,
    switches: ["--accept-lang=zh-CN"],
    debuggingPort: false,
  });
  onTestFinished(async () => {
    browser.process.kill();
    await browser.exited;
  });
  const { devtools } = browser;

  async function pageAt(targetId: string) {
    const { sessionId } = await devtools.send("Target.attachToTarget", { targetId, flatten: true });
    const run = async (expression: string) =>
      (await devtools.send("Runtime.evaluate", { expression }, sessionId)).result.value;
    return {
      /** Does not wait: a page loads for ever, and answers nothing, when its service worker goes meanwhile. */
      open: (url: string) => void devtools.send("Page.navigate", { url }, sessionId).catch(() => {}),
      run,
      async shows(expression: string) {
        expect(await Promise.race([run(expression), pass(1000)]), expression).toBe(true);
      },
      comeToFront: () => devtools.send("Target.activateTarget", { targetId }),
      /** Letters of a word that an input method has not finished. */
      compose: (text: string) =>
        devtools.send(
          "Input.imeSetComposition",
          { text, selectionStart: text.length, selectionEnd: text.length },
          sessionId,
        ),
      close: () => devtools.send("Target.closeTarget", { targetId }),
    };
  }

  const { targetId } = await eventually(async () => {
    const { targetInfos } = await devtools.send("Target.getTargets", {});
    return targetInfos.find(({ type }) => type === "page")!;
  });
  return {
    ...(await pageAt(targetId)),
    newTab: async (url: string) => pageAt((await devtools.send("Target.createTarget", { url })).targetId),
  };
}

export const heading = (words: string): string =>
  `document.querySelector("h1")?.textContent === "${words}" && document.hasFocus()`;
