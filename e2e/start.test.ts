import { expect, test } from "vitest";
import { startApp } from "./app.ts";
import { askToClose, listWindows } from "./desktop.ts";

test("the client shows its window and ends with it", async () => {
  const app = await startApp();
  await app.mainPage().getByRole("heading", { name: "设置服务器" }).waitFor();
  const [window, ...others] = await listWindows();
  expect(window?.title).toBe("Kelvo");
  expect(others).toEqual([]);

  await askToClose(window!.id);
  expect(await app.ended()).toBe(0);
});
