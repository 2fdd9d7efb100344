import { expect, test } from "vitest";
import { clientsFolder } from "./downloads.ts";

test.each([
  ["/home/ann/Downloads/pack", "/home/ann/Downloads/pack"],
  ["/home/ann/Downloads/pack/", "/home/ann/Downloads/pack"],
  ["/home/ann/Downloads", "/home/ann/Downloads/pack"],
  ["/home/ann", "/home/ann/pack"],
  ["/", "/pack"],
  ["", undefined],
  ["Downloads/pack", undefined],
])("of the downloads in %s only the client's own folder is removed", (downloads, folder) => {
  expect(clientsFolder(downloads, "pack", "/home/ann")).toBe(folder);
});

test("a home folder of the same name stays", () => {
  expect(clientsFolder("/home/pack", "pack", "/home/pack")).toBe("/home/pack/pack");
  expect(clientsFolder("/srv/pack", "pack", "/srv/pack/home/ann")).toBe("/srv/pack/pack");
});

test.each(["", "..", "a/b", "."])("a folder cannot be called %j", (name) => {
  expect(clientsFolder("/home/ann/Downloads", name, "/home/ann")).toBeUndefined();
});
