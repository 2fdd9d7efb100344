/** The cloud drive. */
import { expect, test } from "vitest";
import { pageOf } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { startAs } from "./signIn.ts";

test("a new document opens in a window of the client and is signed in", async () => {
  const { app, page } = await startAs("linxiaoyu");
  expect((await ask(page, "cabora/createNotaro")).code).toBe(0);
  // A person whom the document's site does not know would be asked to sign in.
  const window = await pageOf(app, "未命名文档");
  await window.getByRole("tab", { name: "未命名文档" }).waitFor();
  await app.quit();
});
