/*
 * Runs `condensed` over one mixed list of events and compares the whole result, so both the
 * merging and the order are checked.
 */
import { expect, test } from "vitest";
import { condensed } from "./condensing.ts";

test("many messages are combined into few events, whose order is kept where it matters", () => {
  const sent = (id: string, session = "a") => ({ kind: "messagesSent", event: { ids: [id], session } });
  const changed = (room: string) => ({ kind: "conversationChanged", event: { room } });
  const read = { kind: "messagesRead", event: { ids: ["1"], userIds: ["9"], msgtype: 1 } };
  const revoked = { kind: "messagesRevoked", event: { ids: ["1"] } };
  // With "own" as the session, "2" joins "1" although its session is "b", and the merged event
  // keeps "a". Of the four changes of "x" only the last stays.
  const events = [
    ...[sent("1"), changed("x"), read, sent("2", "b"), changed("x"), sent("3", "own"), changed("y"), changed("x")],
    ...[revoked, sent("4"), changed("x")],
  ];
  const stored = events.map(({ kind, event }, number) => ({ number, kind, event: JSON.stringify(event) }));
  expect(condensed(stored, "own")).toEqual([
    { kind: "messagesSent", event: { ids: ["1", "2"], session: "a" } },
    read,
    sent("3", "own"),
    changed("y"),
    revoked,
    sent("4"),
    changed("x"),
  ]);
});
