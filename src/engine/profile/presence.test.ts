/*
 * Runs the heartbeat of one client against a database in a temporary folder and checks what that
 * client is told about a person it watches. A single query starts the watching; after that, the
 * beats alone must notice that Chen falls silent and returns.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { PresenceCode } from "../../common/codes/user.ts";
import type { Context } from "../context.ts";
import { openOrganisation } from "../data/organisation.ts";
import { presence, setPresence, stayPresent } from "./presence.ts";
import { newSession } from "./session.ts";

const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];

test("an open chat shows when the other person's client was killed, and when it is back", () => {
  // Only the interval functions are faked: advancing them triggers beats without waiting.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const folder = mkdtempSync(join(tmpdir(), "kelvo-presence-"));
  const organisation = openOrganisation(join(folder, "organisation.db"));
  const push = vi.fn<Context["push"]>();
  const context = { session: newSession(), organisation, me: LIN, push } as unknown as Context;
  // Empties the list of calls while reading it, so each expectation sees only what is new.
  const told = () => push.mock.calls.splice(0).map(([{ eventData }]) => eventData);
  const online = () => organisation.commit((change) => setPresence(change, CHEN, PresenceCode.online));
  online();
  stayPresent(context);
  presence["conversation/queryUsersOnlineStatus"]({ userIds: [CHEN] }, context);
  expect(told()).toEqual([{ usersStatus: [{ [CHEN]: PresenceCode.online }] }]);

  organisation.commit((change) => change.run`UPDATE presences SET seen = 1 WHERE person = ${CHEN}`);
  // Two beats pass, yet one push is expected: the first notes the new status, and the second finds
  // no difference.
  vi.advanceTimersByTime(120_000);
  expect(told()).toEqual([{ usersStatus: [{ [CHEN]: PresenceCode.offline }] }]);
  online();
  vi.advanceTimersByTime(60_000);
  expect(told()).toEqual([{ usersStatus: [{ [CHEN]: PresenceCode.online }] }]);

  clearInterval(context.session.heartbeat);
  vi.useRealTimers();
  organisation.close();
  rmSync(folder, { recursive: true });
});
