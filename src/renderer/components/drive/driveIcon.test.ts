import { expect, test } from "vitest";
import { iconOfNotice, iconOfReply } from "./driveIcon.ts";

const space = { picture: expect.stringContaining("space") };
const text = { picture: expect.stringContaining("icon_doc") };
const sheet = { picture: expect.stringContaining("excel") };

test.each([
  ["", space],
  ["x_e2_d", { isFolder: true }],
  ["x_lw2", text],
  ["x_w2", text],
  ["x_e2", sheet],
  ["x", { name: "报价.pdf" }],
])("a notice about %j has the icon of its kind", (fileId, icon) => {
  expect(iconOfNotice({ fileId, row2: "报价.pdf" })).toEqual(icon);
});

test.each<[object, object | undefined, string?]>([
  [{ doc_url: "https://a.example/cgi-bin/doc/excel?a", name: "a.pdf" }, sheet],
  [{ doc_url: "https://a.example/cgi-bin/doc/word?a" }, text],
  [{ doc_url: "", name: "a.pdf" }, { name: "a.pdf" }],
  [{ doc_url: "", name: "", icon_url: "https://a.example/b.png" }, undefined],
  [{ doc_url: "", name: "", icon_url: "https://a.example/b.png" }, { picture: "b.png" }, "b.png"],
])("an answer with %j has the icon of its result", (fields, icon, picture) => {
  expect(iconOfReply(fields, picture)).toEqual(icon);
});
