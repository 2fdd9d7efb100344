import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Invitation } from "../../bridge/commands/calls.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { MemberChange } from "../../bridge/pushes.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const [lin, chen] = ["20000001", "20000002"] as [UserId, UserId];
const CHAT = `S:${lin}_${chen}` as ConversationId;

let organisation: ReturnType<typeof createOrganisation>;

beforeEach(() => {
  organisation = createOrganisation();
});

afterEach(() => organisation.close());

test("who is rung hears it, answers, and both are in the room until they leave", async () => {
  const [a, b] = [await organisation.signedIn("linxiaoyu"), await organisation.signedIn("chenzhiyuan")];

  const {
    code,
    roomId = "",
    roomType,
  } = await a.ask("voip/createVoipRoom", {
    ...{ conversationId: CHAT, userIds: [lin, chen], voipType: 1, roomId: 0 },
  });

  expect([code, roomType]).toEqual([0, 1]);
  expect(await invitation(b)).toEqual({ invitorId: lin, roomId, conversationId: CHAT });
  expect(await b.ask("voip/getCurrentRoom", { roomId })).toMatchObject({ code: 0, name: "林晓雨", creatorId: lin });
  expect(await b.ask("voip/getCurrentRoom")).toMatchObject({ code: 1 });

  await b.ask("voip/enterVoipRoom", { roomId: Number(roomId), reenter: false, deviceType: 64, isOpenVideo: true });

  await vi.waitFor(() => expect(statuses(a)).toEqual([2, 2]));
  expect(await b.ask("voip/getCurrentRoom")).toMatchObject({ code: 0, roomId, roomType: 1, otherDevice: 64 });

  await b.ask("voip/closeVoipRoom", { roomId, reason: 1 });

  await vi.waitFor(() => expect(lastChange(a)).toMatchObject({ eventType: 5, memberList: [{}, { exitReason: 100 }] }));
  await a.ask("voip/closeVoipRoom", { roomId, reason: 1 });
  expect(await a.ask("voip/getCurrentRoom", { roomId })).toMatchObject({ code: 1 });
});

function invitation(client: Client): Promise<Invitation> {
  return vi.waitFor(() => JSON.parse(client.heard("voip/invite").at(-1)!.data!));
}

function lastChange(client: Client): MemberChange | undefined {
  const data = client.heard("voip/memberChange").at(-1)?.data;
  return typeof data === "string" ? JSON.parse(data) : undefined;
}

const statuses = (client: Client) => lastChange(client)?.memberList.map(({ status }) => status);
