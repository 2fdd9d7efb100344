import { expect, test } from "vitest";
import { placeIn } from "./places.ts";

test.each([["..", "x"], ["a", "..", "b"], ["../../home"], ["a/b"], ["/etc"], [""], ["."], ["a\0b"]])(
  "nothing is joined to a folder when a part of it is called %j",
  (...names) => {
    expect(() => placeIn("/data", ...names)).toThrow("Not the name of a file");
  },
);

test.each([["!=!=:1"], ["..."], [".bashrc"], ["a\\b"], ["constructor"]])("%j is a usual name", (name) => {
  expect(placeIn("/data", "files", name)).toBe(`/data/files/${name}`);
});
