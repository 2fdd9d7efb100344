import { expect, test } from "vitest";
import { field, messages, openChat, TOGETHER } from "./chatting.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";

test("keys in the text box pack what the client has logged, as a file that can be sent", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  await field(page).press("Control+Alt+Shift+KeyF");
  const name = /DezazIduze_LOG_[\d.]+\.zip/;
  await field(page).getByText(name).waitFor();
  await page.keyboard.press("Enter");
  await messages(page).filter({ hasText: name }).waitFor();
  await eventually(async () => expect(await field(page).innerText()).not.toMatch(name));
});
