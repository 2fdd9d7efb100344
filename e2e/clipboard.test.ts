import { expect, test } from "vitest";
import { Clipboard } from "../src/shell/clipboard.ts";

test("a text too long for one request arrives whole", async () => {
  const [giver, taker] = [await Clipboard.connect(), await Clipboard.connect()];
  const long = "很长的文字".repeat(100_000);
  giver.write(long, {});
  expect((await taker.read()) === long).toBe(true);
  giver.write("短", {});
  expect(await taker.read()).toBe("短");
});
