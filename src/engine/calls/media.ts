import { randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { MediaHolder, MediaOrder } from "../../bridge/media.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Push } from "../events.ts";
import type { Session } from "../profile/session.ts";
import { type CallRoom, isRemote, memberList, roomWith } from "./records.ts";

/** State of sound and pictures on this client, for the room in which its person is. */
export interface CallMedia {
  room: string;
  holder: MediaHolder;
  /** By the id of the connection: the person at the other end, and whether this client has opened it. */
  connections: Map<string, { userId: UserId; calls: boolean }>;
  /** People whose weak connection has been told already. It is told once for each. */
  weak: Set<UserId>;
  isMicrophoneOpen: boolean;
  isCameraOpen: boolean;
  isScreenOpen: boolean;
  /** In remote help: whether the other person may see this desktop. Declined is what the desktop itself has asked. */
  desktop: "closed" | "offered" | "declined";
  /** The first picture of the shared screen has been sent. */
  isScreenSent: boolean;
}

/** An order for the window that another client has open for the room. It counts only while both are in there. */
export interface MediaMessage {
  room: string;
  from: UserId;
  to: UserId;
  order: Extract<MediaOrder, { do: "connect" | "signal" | "quality" }>;
}

/** After this the order counts as failed: a window that has closed does not answer. */
const LONGEST_WORK_MS = 15_000;
/** On some desktops the person is asked first which screen others may see. */
const LONGEST_CHOICE_MS = 5 * 60_000;

const waiting = new Map<number, (code: number) => void>();
let orders = 0;

export function pushOf(holder: MediaHolder, order: MediaOrder): Push & { eventName: "media/order" } {
  orders += 1;
  return { eventName: "media/order", eventData: { holder, orderId: orders, order } };
}

/** Gives an order to the window that has sound and pictures of the room. Returns 0 or an error code. */
export function order(context: Context, wanted: MediaOrder): Promise<number> {
  const current = mediaOf(context);
  const push = pushOf(current.holder, wanted);
  const { orderId } = push.eventData;
  return new Promise((resolve) => {
    const settle = (code: number) => {
      clearTimeout(limit);
      waiting.delete(orderId);
      resolve(code);
    };
    const giveUp = () => {
      settle(FAILED);
      const undoing = undoingOf(wanted);
      // Once the call is over its window has closed all devices by itself.
      if (undoing && context.session.callMedia === current) context.push(pushOf(current.holder, undoing));
    };
    const limit = setTimeout(giveUp, wanted.do === "screen" ? LONGEST_CHOICE_MS : LONGEST_WORK_MS);
    waiting.set(orderId, settle);
    context.push(push);
  });
}

/** Called when the window reports that it is done with an order. */
export function finishOrder(orderId: number, code: number): void {
  waiting.get(orderId)?.(code);
}

/**
 * The opposite of an order to open a device. It is sent when the order took too long: the person was told that it
 * failed, so the device must not open later.
 */
function undoingOf(wanted: MediaOrder): MediaOrder | undefined {
  if ("isOpen" in wanted && wanted.isOpen) return { ...wanted, isOpen: false };
  return wanted.do === "mute" && !wanted.isMuted ? { do: "mute", isMuted: true } : undefined;
}

/** The state for the present room, which is made at its first use. Fails for whoever is in no room. */
export function mediaOf({ organisation, session, me }: Context): CallMedia {
  const room = roomWith(organisation, me);
  if (!room) throw new Refusal(FAILED);
  if (session.callMedia?.room === room.id) return session.callMedia;
  session.callMedia = {
    room: room.id,
    holder: isRemote(room.type) ? (controls(room, me) ? "remote" : "beRemote") : "voip",
    connections: new Map(),
    weak: new Set(),
    isMicrophoneOpen: false,
    isCameraOpen: false,
    isScreenOpen: false,
    desktop: "closed",
    isScreenSent: false,
  };
  return session.callMedia;
}

/** In remote help, whether this person controls the other one's desktop. */
export const controls = ({ type, creator }: CallRoom, person: UserId) =>
  (type === VoipRoomType.kRemoteAssistAsk) === (creator === person);

/** Marks this client as ready to receive, and connects to all members who are ready already. */
export function getReady(context: Context): void {
  const { organisation, me } = context;
  const { room } = mediaOf(context);
  const ready = organisation.commit((change) => {
    const isNew = change.row`
      UPDATE call_members SET is_ready = 1 WHERE room = ${room} AND person = ${me} AND NOT is_ready RETURNING person`;
    if (!isNew) return [];
    return change.rows<{ userId: UserId }>`
      SELECT person AS userId FROM call_members
      WHERE room = ${room} AND is_ready AND person <> ${me} AND status = ${Status.kEnterStatus}`;
  });
  for (const { userId } of ready) connect(context, userId);
}

export function connect(context: Context, to: UserId): void {
  const { organisation, me, push } = context;
  const { room, holder, connections } = mediaOf(context);
  const connectionId = randomUUID();
  const wanted = { do: "connect", connectionId, userId: me, calls: false } as const;
  organisation.commit((change) => change.announce("mediaMessage", { room, from: me, to, order: wanted }));
  connections.set(connectionId, { userId: to, calls: true });
  push(pushOf(holder, { ...wanted, userId: to, calls: true }));
}

export function endConnection(media: CallMedia, connectionId: string): Push {
  media.connections.delete(connectionId);
  return pushOf(media.holder, { do: "disconnect", connectionId });
}

export function endMedia(session: Session, room: string): Push[] {
  const { callMedia: media } = session;
  if (media?.room !== room) return [];
  session.callMedia = undefined;
  return [pushOf(media.holder, { do: "end" })];
}

/**
 * Called after each change of the room. Closes connections to people who have left, and a camera that was switched off
 * for this person.
 */
export function settleMedia({ session, organisation }: Pick<Context, "session" | "organisation">): Push[] {
  const { callMedia: media, userId: me } = session;
  if (!media) return [];
  const present = memberList(organisation, media.room).filter(({ status }) => status === Status.kEnterStatus);
  const own = present.find(({ userId }) => userId === me);
  if (!own) return endMedia(session, media.room);
  const left = [...media.connections].filter(([, other]) => !present.some(({ userId }) => userId === other.userId));
  const pushes = left.map(([connectionId]) => endConnection(media, connectionId));
  if (media.isCameraOpen && !own.video) {
    media.isCameraOpen = false;
    pushes.push(pushOf(media.holder, { do: "device", device: "camera", isOpen: false }));
  }
  return pushes;
}
