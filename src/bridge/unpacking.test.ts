import { deflateSync } from "node:zlib";
import { expect, test, vi } from "vitest";
import { unpackingInOrder } from "./unpacking.ts";

// Browsers have both functions, but not the runtime of the tests.
Uint8Array.fromBase64 ??= (text) => Buffer.from(text, "base64");
vi.stubGlobal("reportError", vi.fn());

const packed = (text: string) => deflateSync(text).toString("base64");

test("messages keep their order around a packed text, and an error does not stop them", async () => {
  const heard: string[] = [];
  const take = unpackingInOrder((text) => {
    if (text === "fault") throw new Error(text);
    heard.push(text);
    if (text === "汉😀")
      Promise.resolve()
        .then()
        .then()
        .then()
        .then()
        .then(() => heard.push("waited"));
  });
  take("first");
  expect(heard).toEqual(["first"]);
  take(packed("汉😀"), true);
  take("behind");
  take("fault");
  take(packed("last"), true);
  await expect.poll(() => heard).toEqual(["first", "汉😀", "waited", "behind", "last"]);
  expect(reportError).toHaveBeenCalledOnce();
});
