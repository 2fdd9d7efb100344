/*
 * Checks which URLs count as leading to this machine, judged by the written host alone.
 */
import { expect, test } from "vitest";
import { leadsToThisMachine } from "./localNames.ts";

test.each([
  ["http://127.0.0.1/", true],
  ["http://127.1.2.3:8080/a", true],
  ["http://2130706441/", true],
  ["http://0/", true],
  ["http://[::1]:80/", true],
  ["http://[::]/", true],
  ["http://[::ffff:127.0.0.9]/", true],
  ["http://[::ffff:0.0.0.0]/", true],
  ["http://localhost/", true],
  ["http://a.LocalHost./", true],
  ["http://128.0.0.1/", false],
  ["http://[2001:db8::1]/", false],
  ["https://localhost.example/", false],
  ["about:blank", false],
])("%s is a server of this machine: %s", async (url, isHere) => {
  // With false no name is looked up, so no case needs a network.
  expect(await leadsToThisMachine(url, false)).toBe(isHere);
});
