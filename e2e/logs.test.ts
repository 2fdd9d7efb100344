import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { withPlacesInCode } from "../scripts/placeInCode.ts";
import { field, messages, openChat, TOGETHER } from "./chatting.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";

test("a key in the text box inserts the client's packed logs as a file", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  await field(page).press("Control+Alt+Shift+KeyF");
  const name = /DezazIduze_LOG_[\d.]+\.zip/;
  await field(page).getByText(name).waitFor();
  await page.keyboard.press("Enter");
  await messages(page).filter({ hasText: name }).waitFor();
  await eventually(async () => expect(await field(page).innerText()).not.toMatch(name));
});

test("errors in a page are logged with their place in the source code", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  await page.evaluate(() => {
    HTMLElement.prototype.focus = () => {
      throw new Error("no focus today");
    };
  });
  await openChat(page, "FILEASSIST");
  await eventually(() => {
    const logged = readFileSync(join(app.dataDir, "log", "kelvo.log"), "utf8").split("\n");
    const line = logged.find((line) => line.includes("no focus today"));
    expect(withPlacesInCode(line ?? "")).toMatch(/src\/renderer\/\S+\.(ts|vue):\d+/);
  });
});
