import { beforeEach, expect, test, vi } from "vitest";
import { openUrl } from "./clicks.ts";
import { openLocationMessage } from "./location.ts";

vi.mock("./clicks.ts", () => ({ openUrl: vi.fn() }));

const place = { latitude: 0, longitude: 116.5, title: "塔", address: "路 1", zoom: 17.6 };

beforeEach(() => vi.mocked(openUrl).mockReset());

test.each([
  [17.6, "#map=17/0/116.5"],
  [0, "#map=14/0/116.5"],
  [undefined, "#map=14/0/116.5"],
])("a place with zoom %s", async (zoom, expected) => {
  await openLocationMessage({ ...place, zoom });
  expect(openUrl).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(expected));
});

test.each([{ latitude: undefined }, { title: "" }, { address: "" }])("no place is opened with %j", async (missing) => {
  await openLocationMessage({ ...place, ...missing });
  expect(openUrl).not.toHaveBeenCalled();
});
