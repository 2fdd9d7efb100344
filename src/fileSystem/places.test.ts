/*
 * Checks which names placeIn joins to a folder and which it refuses; no file is touched.
 */
import { expect, test } from "vitest";
import { placeIn } from "./places.ts";

test.each([["..", "x"], ["a", "..", "b"], ["../../home"], ["a/b"], ["/etc"], [""], ["."], ["a\0b"]])(
  "a path with the part %j is refused",
  (...names) => {
    expect(() => placeIn("/data", ...names)).toThrow("Not the name of a file");
  },
);

// A backslash passes because isPlainName forbids only the slash and the NUL character.
test.each([["!=!=:1"], ["..."], [".bashrc"], ["a\\b"], ["constructor"]])("%j is accepted as a file name", (name) => {
  expect(placeIn("/data", "files", name)).toBe(`/data/files/${name}`);
});
