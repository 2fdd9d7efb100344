import { expect, test } from "vitest";
import { readServerForm, ServerMode, type TypedAddress } from "./serverForm.ts";

const none = { ip: "", port: "" };
const good = { ip: "im.qinghe.example", port: "443" };
const goodSent = { ip: "im.qinghe.example", port: 443 };

test.each<[string, TypedAddress, TypedAddress, object]>([
  ["the outer address alone", none, good, { inner: none, outer: goodSent }],
  ["the inner address alone", good, none, { inner: goodSent, outer: none }],
  [
    "half an inner address beside a whole outer one",
    { ip: "10.0.0.1", port: "" },
    good,
    { inner: { ip: "10.0.0.1", port: "" }, outer: goodSent },
  ],
  ["the largest port", none, { ip: "a.b", port: "65535" }, { inner: none, outer: { ip: "a.b", port: 65535 } }],
])("a server address of %s is accepted", (_, inner, outer, ipport) => {
  const form = { mode: ServerMode.byHand, domain: "ignored", inner, outer };
  expect(readServerForm(form)).toEqual({ useIPPort: true, ipport });
});

test.each<[string, TypedAddress, TypedAddress, string]>([
  ["nothing", none, none, "请输入正确的服务器地址或端口"],
  ["no port", { ip: "10.0.0.1", port: "" }, none, "请输入正确的服务器地址或端口"],
  ["a host without a domain", { ip: "localhost", port: "80" }, good, "请输入正确的内网服务器地址或端口"],
  ["a port out of range", { ...good, port: "65536" }, good, "请输入正确的内网服务器地址或端口"],
  ["a port with a leading zero", good, { ...good, port: "080" }, "请输入正确的外网服务器地址或端口"],
  ["a label that begins with a hyphen", good, { ip: "-a.b", port: "1" }, "请输入正确的外网服务器地址或端口"],
])("a server address of %s is refused", (_, inner, outer, problem) => {
  expect(readServerForm({ mode: ServerMode.byHand, domain: "", inner, outer })).toEqual({ problem });
});

test("a domain is requested as it was typed, and an empty one is refused", () => {
  const form = { mode: ServerMode.byDomain, inner: { ip: "?", port: "?" }, outer: none };
  expect(readServerForm({ ...form, domain: "qinghe" })).toEqual({ domain: "qinghe" });
  expect(readServerForm({ ...form, domain: "" })).toEqual({ problem: "请输入组织机构域" });
});
