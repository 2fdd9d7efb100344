import { expect, test } from "vitest";
import { opensAlone } from "./browserWindows.ts";

test.each([
  ["https://pay.example/order/7#now", true],
  ["https://PAY.example:443/order", true],
  ["https://pay.example/", false],
  ["https://pay.example.evil.example/order", false],
  ["https://evil.example/?to=https://pay.example/order", false],
  ["https://room.example/", true],
  ["https://room.example.evil.example/", false],
  ["not an address", false],
])("%s opens in a window without tabs: %s", (url, isAlone) => {
  expect(opensAlone(url, ["https://pay.example/order", "https://room.example"])).toBe(isAlone);
});
