import { randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { ConnectionReport, MediaCommands, MediaHolder, MediaOrder } from "../../bridge/media.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Push } from "../events.ts";
import type { Session } from "../profile/session.ts";
import { endPresentation } from "./presenting.ts";
import { checkOperations, tellLostDesktop } from "./remoteHelp.ts";
import { type CallRoom, isRemote, memberList, ownRoom, roomWith, setTalking } from "./rooms.ts";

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

function pushOf(holder: MediaHolder, order: MediaOrder): Push & { eventName: "media/order" } {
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

function connect(context: Context, to: UserId): void {
  const { organisation, me, push } = context;
  const { room, holder, connections } = mediaOf(context);
  const connectionId = randomUUID();
  const wanted = { do: "connect", connectionId, userId: me, calls: false } as const;
  organisation.commit((change) => change.announce("mediaMessage", { room, from: me, to, order: wanted }));
  connections.set(connectionId, { userId: to, calls: true });
  push(pushOf(holder, { ...wanted, userId: to, calls: true }));
}

/** A client that was away hears old events too: only what belongs to its present room counts. */
export function hearMediaMessage({ room, from, to, order: wanted }: MediaMessage, context: Context): Push[] {
  const { session, organisation } = context;
  const media = session.callMedia;
  if (session.userId !== to || media?.room !== room) return [];
  const isIn = memberList(organisation, room).some(
    ({ userId, status }) => userId === from && status === Status.kEnterStatus,
  );
  if (!isIn) return [];
  switch (wanted.do) {
    case "connect": {
      const former = [...media.connections].filter(([, { userId }]) => userId === from);
      media.connections.set(wanted.connectionId, { userId: from, calls: false });
      // Their window may have come only after they were told.
      if (media.holder === "beRemote" && !media.isDesktopOffered) tellLostDesktop(context);
      return [...former.map(([connectionId]) => end(media, connectionId)), pushOf(media.holder, wanted)];
    }
    case "signal":
      return media.connections.get(wanted.connectionId)?.userId === from ? [pushOf(media.holder, wanted)] : [];
    case "quality":
      return media.holder === "beRemote" ? [pushOf(media.holder, wanted)] : [];
  }
}

function end(media: CallMedia, connectionId: string): Push {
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
  const pushes = left.map(([connectionId]) => end(media, connectionId));
  if (media.isCameraOpen && !own.video) {
    media.isCameraOpen = false;
    pushes.push(pushOf(media.holder, { do: "device", device: "camera", isOpen: false }));
  }
  return pushes;
}

export const media: Handlers<MediaCommands> = {
  "media/done": ({ orderId, code }) => waiting.get(orderId)?.(code),

  "media/signal": ({ connectionId, signal }, context) => {
    const { organisation, me } = context;
    const { room, connections } = mediaOf(context);
    const to = connections.get(connectionId)?.userId;
    if (!to) throw new Refusal(FAILED);
    const wanted = { do: "signal", connectionId, signal } as const;
    organisation.commit((change) => change.announce("mediaMessage", { room, from: me, to, order: wanted }));
  },

  "media/report": ({ isTalking, connections = [], isScreenSent }, context) => {
    const { organisation, me } = context;
    const current = mediaOf(context);
    if (isTalking !== undefined) organisation.commit((change) => setTalking(change, current.room, me, isTalking));
    for (const report of connections) heedConnection(context, current, report);
    if (isScreenSent !== undefined) noteScreen(context, current, isScreenSent);
  },

  "media/operations": checkOperations,
};

function heedConnection(context: Context, current: CallMedia, { connectionId, state }: ConnectionReport): void {
  const connection = current.connections.get(connectionId);
  if (!connection) return;
  if (state === "weak") tellOfWeakness(context, current, connection.userId);
  // The room knows who has left. To all others there is another way, and whoever has called tries it.
  if (state === "gone" && connection.calls) {
    context.push(end(current, connectionId));
    connect(context, connection.userId);
  }
}

function tellOfWeakness({ organisation, push }: Context, { weak }: CallMedia, userId: UserId): void {
  if (weak.has(userId)) return;
  weak.add(userId);
  const name = organisation.row<{ name: string }>`SELECT name FROM people WHERE id = ${userId}`?.name ?? "";
  const networkTips = i18n.t("{a}的网络不佳", { a: name });
  push({ eventName: "voip/networkChanged", eventData: { isSelf: false, networkTips } });
}

/** Browser and desktop can end it too. */
function noteScreen(context: Context, current: CallMedia, isSent: boolean): void {
  const wasOpen = current.isScreenOpen;
  current.isScreenSent = isSent;
  if (isSent || !wasOpen) return;
  current.isScreenOpen = false;
  if (current.holder === "beRemote") tellLostDesktop(context);
  else stopPresenting(context);
}

function stopPresenting({ organisation, me, push }: Context): void {
  organisation.commit((change) => endPresentation(change, ownRoom(change, me), me));
  push({ eventName: "voip/shareDesktopEnd", eventData: {} });
}
