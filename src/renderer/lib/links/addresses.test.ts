import { expect, test } from "vitest";
import { escapePortInUrl } from "./addresses.ts";

test.each([
  ["nothing", "", ""],
  ["a secure address", "https://a.example:8443/x?a=b:1", "https://a.example/x?a=b:1"],
  ["an open one", "http://a.example:81/x", "http://a.example:81/x"],
  ["a file", "/home/lin/a b.png", "file:///home/lin/a b.png"],
])("the address of a picture as pages can load it: %s", (_, url, address) => {
  expect(escapePortInUrl(url)).toBe(address);
});
