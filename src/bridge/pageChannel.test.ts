/*
 * Feeds a page channel with host messages by hand and checks in which order its listeners hear
 * them before, during and after `hearNews`.
 */
import { expect, test, vi } from "vitest";
import { FROM_HOST, TO_HOST, toText } from "../common/wire.ts";
import { openPageChannel } from "./pageChannel.ts";

test("what the host says while a page is being loaded is heard once it is mounted, and answers at once", async () => {
  const toHost = vi.fn();
  vi.stubGlobal(TO_HOST, toHost);
  const channel = openPageChannel();
  const hear = (message: object) => Reflect.get(globalThis, FROM_HOST)(toText(message));
  const heard: unknown[] = [];

  hear({ name: "open", args: ["first"] });
  const asked = channel.invoke("texts");
  hear({ answer: 1, value: "texts" });
  expect(await asked).toBe("texts");
  channel.once("reply", (value) => heard.push(value));
  hear({ name: "reply", args: ["reply"] });
  hear({ name: "open", args: ["second"] });
  channel.on("open", (value) => {
    heard.push(value);
    // "done" comes before "second" because `hearNews` waits for a new task after each kept
    // message, which lets pending promise callbacks run first.
    if (value === "first") Promise.resolve().then(() => heard.push("done"));
  });
  expect(heard).toEqual(["reply"]);

  const heardAll = channel.hearNews();
  // Arrives while "second" is still kept, so it has to queue behind it.
  hear({ name: "open", args: ["third"] });
  await heardAll;
  hear({ name: "open", args: ["last"] });
  expect(heard).toEqual(["reply", "first", "done", "second", "third", "last"]);
});
