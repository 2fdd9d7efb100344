/** Helpers for tests of the text box. */
import type { Locator, Page } from "playwright-core";
import type { useMessage } from "../src/renderer/store/modules/Message.ts";
import { type App, processesOf } from "./app.ts";

/** The row of the conversation with this name. Some names are followed by a second one in brackets. */
export const rowOf = (page: Page, name: string) =>
  page.getByRole("option").filter({ has: page.getByText(new RegExp(`^${name}(\\(.+\\))?$`)) });
export const boxOf = (page: Page) => page.getByRole("textbox", { name: "输入消息" });
/** The text in the box, without the invisible characters around embedded elements. */
export const textIn = async (page: Page) => (await boxOf(page).innerText()).replaceAll("\ufeff", "").trimEnd();
export const bubbles = (page: Page) => page.locator("[role=log] .line > :first-child");
export const lastTexts = async (page: Page, count: number) => (await bubbles(page).allInnerTexts()).slice(-count);
export const unsent = (page: Page) => page.getByRole("region", { name: "未发送的消息" });
export const unsentTexts = (page: Page) => unsent(page).getByRole("listitem").allInnerTexts();

export async function open(page: Page, name: string): Promise<Locator> {
  await rowOf(page, name).click();
  await bubbles(page).first().waitFor();
  const box = boxOf(page);
  await box.click();
  return box;
}

/** Pastes content of another program or a screenshot. */
export async function paste(
  page: Page,
  content: { text?: string; html?: string; file?: { name: string; type: string } },
  into = boxOf(page),
) {
  await into.evaluate(async (box, { text, html, file }) => {
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData("text/plain", text);
    if (html) clipboardData.setData("text/html", html);
    if (file) {
      const canvas = new OffscreenCanvas(1600, 1200);
      const pen = canvas.getContext("2d")!;
      const pixels = pen.createImageData(1600, 1200);
      for (let at = 0; at < pixels.data.length; at++) pixels.data[at] = at % 4 === 3 ? 255 : (at * 7919) % 251;
      pen.putImageData(pixels, 0, 0);
      clipboardData.items.add(new File([await canvas.convertToBlob()], file.name, { type: file.type }));
    }
    box.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, content);
}

export const SCREENSHOT = { file: { name: "image.png", type: "image/png" } };

export const peopleList = (page: Page) => page.getByRole("listbox", { name: "选择提醒的人" });

export async function pickFace(page: Page): Promise<void> {
  await page.getByRole("button", { name: "表情", exact: true }).click();
  await page.getByRole("listbox", { name: "表情" }).click({ position: { x: 16, y: 16 } });
}

/** Types letters into an input method: the field has them, but no word yet. */
export async function compose(page: Page, letters: string) {
  const devtools = await page.context().newCDPSession(page);
  for (let end = 1; end <= letters.length; end++) {
    const text = letters.slice(0, end);
    await devtools.send("Input.imeSetComposition", { text, selectionStart: end, selectionEnd: end });
  }
  return {
    finish: (word: string) => devtools.send("Input.insertText", { text: word }),
    /** Presses a key that the input method handles. */
    async press(key: string): Promise<void> {
      for (const type of ["rawKeyDown", "keyUp"] as const) {
        await devtools.send("Input.dispatchKeyEvent", { type, key, code: key, windowsVirtualKeyCode: 229 });
      }
    },
  };
}

/** Puts a message of the open chat into the text box, as its menu does. */
export function handToBox(page: Page, messageId: string, as: "quotation" | "draft"): Promise<void> {
  return page.evaluate(
    async ([messageId, as]) => {
      const { $pinia } = Reflect.get(document.querySelector("[data-v-app]")!, "__vue_app__").config.globalProperties;
      const store: ReturnType<typeof useMessage> = $pinia._s.get("Message");
      const messages = await store.getMessages([messageId as never]);
      if (as === "draft") store.REDIT_MSGS(messages);
      else store.setQuotedMessage(messages[0]);
    },
    [messageId, as] as const,
  );
}

/** Kills all processes of the client, including the browser. */
export async function killAll(app: App): Promise<void> {
  // Waits until the last key press has been written to the disk, which takes some milliseconds.
  await app.mainPage().evaluate(() =>
    new Promise((resolve) => {
      const opening = indexedDB.open("keptTexts");
      opening.onsuccess = () => {
        opening.result.transaction("keptTexts").objectStore("keptTexts").count().onsuccess = resolve;
      };
    }).then(() => {}),
  );
  for (const { pid } of processesOf(app.dataDir)) {
    try {
      process.kill(pid, "SIGKILL");
    } catch {
      // it has ended with another process
    }
  }
  await app.ended();
}
