import { afterAll, beforeAll, expect, test } from "vitest";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
let lin: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
});
afterAll(() => organisation.close());

test("people see the spaces to which they have a right, with its level", async () => {
  const { items } = await lin.ask("cabora/fetchSpaces");
  expect(items?.map(({ name, auth }) => [name, auth])).toEqual([
    ["我的空间", 3],
    ["平台迁移专项", 3],
    ["信息化部", 2],
    ["院办公室发文", 1],
    ["人力资源制度", 4],
  ]);
});
