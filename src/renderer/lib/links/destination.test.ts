import { expect, test } from "vitest";
import { customizationConfig } from "../../../common/customizationConfig.ts";
import { UserType } from "../../../common/qzdefines.ts";
import { destinationOf } from "./destination.ts";

const { kNormal, kVip, kRobot } = UserType;
const { serviceWebHost } = customizationConfig;

test.each([
  ["a person's link", "https://a.example/", "R", kVip, "outside"],
  ["a robot's link in a group", "https://a.example/", "R", kRobot, "client"],
  ["a robot's link elsewhere", "https://a.example/", "S", kRobot, "outside"],
  ["an application's link", "https://a.example/", "App", kNormal, "client"],
  ["one that asks to leave", "https://a.example/?target=out", "App", kNormal, "outside"],
  ["one that is no web address", "mailto:me@a.example", "App", kNormal, "outside"],
  ["one that cannot be read", "http://[", "App", kNormal, "outside"],
  ["a document", "https://a.example/cgi-bin/doc/1", "App", kNormal, "drive"],
  ["a meeting", `https://${serviceWebHost}/meeting/1`, "S", kNormal, "meeting"],
  ["no meeting in particular", `https://${serviceWebHost}/meeting/`, "S", kNormal, "outside"],
  ["a stranger's meeting", `https://a.example/${serviceWebHost}/meeting/1`, "S", kNormal, "outside"],
])("where a link opens: %s", (_, url, conversationKind, senderKind, destination) => {
  expect(destinationOf(url, conversationKind, senderKind)).toBe(destination);
});
