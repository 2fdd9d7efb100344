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

/** What this client has to do with the sound and the pictures of the room in which its person is. */
export interface CallMedia {
  room: string;
  holder: MediaHolder;
  /** With whom, and whether this side has called. */
  connections: Map<string, { userId: UserId; calls: boolean }>;
  /** Whose connection has been weak: one word about each is enough. */
  weak: Set<UserId>;
  isMicrophoneOpen: boolean;
  isCameraOpen: boolean;
  isScreenOpen: boolean;
  /** In remote help: this person lets the other see it. */
  isDesktopOffered: boolean;
  /** The others have got a first picture of it. */
  isScreenSent: boolean;
}

/** What one client has the window of another do, as far as both are in the room. */
export interface MediaMessage {
  room: string;
  from: UserId;
  to: UserId;
  order: Extract<MediaOrder, { do: "connect" | "signal" | "quality" }>;
}

/** A window that is gone answers nothing. */
const LONGEST_WORK_MS = 15_000;

const waiting = new Map<number, (code: number) => void>();
let orders = 0;

export function pushOf(holder: MediaHolder, order: MediaOrder): Push & { eventName: "media/order" } {
  orders += 1;
  return { eventName: "media/order", eventData: { holder, orderId: orders, order } };
}

/** Has the window that holds the room do something, and answers 0 or what is wrong. */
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
    const limit = setTimeout(() => {
      settle(FAILED);
      const undoing = undoingOf(wanted);
      // When a call ends, its window lets everything go by itself.
      if (undoing && context.session.callMedia === current) context.push(pushOf(current.holder, undoing));
    }, LONGEST_WORK_MS);
    waiting.set(orderId, settle);
    context.push(push);
  });
}

/** The window has done what it was told, or could not. */
export function finishOrder(orderId: number, code: number): void {
  waiting.get(orderId)?.(code);
}

/** Nobody may be heard or seen by what opens after they were told that it has failed. */
function undoingOf(wanted: MediaOrder): MediaOrder | undefined {
  if ("isOpen" in wanted && wanted.isOpen) return { ...wanted, isOpen: false };
  return wanted.do === "mute" && !wanted.isMuted ? { do: "mute", isMuted: true } : undefined;
}

/** Refused to whoever is in no room. */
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
    isDesktopOffered: false,
    isScreenSent: false,
  };
  return session.callMedia;
}

/** Of the two in a session of remote help, the one who sees the other's desktop. */
export const controls = ({ type, creator }: CallRoom, person: UserId) =>
  (type === VoipRoomType.kRemoteAssistAsk) === (creator === person);

/** From now on this client gets what the others send. Whoever gets ready calls those who are. */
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

/** After each change of the room: whatever no longer belongs to it is let go, whoever has changed it. */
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
