/*
 * Carries news about sound and pictures both ways: reports of this client's window go in through
 * `media`, and messages of other members through `hearMediaMessage`, which turns them into orders
 * for the window. Both work on the `CallMedia` of the present room, above all its map of
 * connections, which tells who is at the other end of an id. Signals travel between clients as
 * `mediaMessage` events announced in a transaction.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { ConnectionReport, MediaCommands } from "../../bridge/media.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Push } from "../events.ts";
import { readableName } from "../profile/readableName.ts";
import { type CallMedia, connect, endConnection, finishOrder, type MediaMessage, mediaOf, pushOf } from "./media.ts";
import { endPresentation } from "./presentation.ts";
import { memberList, ownRoom } from "./records.ts";
import { checkOperations, tellLostDesktop, tellRefusedInput } from "./remoteHelp.ts";
import { setTalking } from "./rooms.ts";

export const media: Handlers<MediaCommands> = {
  "media/done": ({ orderId, code }) => finishOrder(orderId, code),

  "media/signal": ({ connectionId, signal }, context) => {
    const { organisation, me } = context;
    const { room, connections } = mediaOf(context);
    // The receiver comes from the map, so a signal for a connection that has been closed is
    // refused.
    const to = connections.get(connectionId)?.userId;
    if (!to) throw new Refusal(FAILED);
    const wanted = { do: "signal", connectionId, signal } as const;
    organisation.commit((change) => change.announce("mediaMessage", { room, from: me, to, order: wanted }));
  },

  "media/report": ({ isTalking, connections = [], isScreenSent, isOnlyShown }, context) => {
    const { organisation, me } = context;
    const current = mediaOf(context);
    // An absent field means no news, while `false` says that the person has stopped talking.
    if (isTalking !== undefined) organisation.commit((change) => setTalking(change, current.room, me, isTalking));
    for (const report of connections) handleConnectionReport(context, current, report);
    if (isScreenSent !== undefined) noteScreen(context, current, isScreenSent);
    if (isOnlyShown) tellRefusedInput(context);
  },

  "media/operations": checkOperations,
};

function handleConnectionReport(context: Context, current: CallMedia, { connectionId, state }: ConnectionReport): void {
  // A report can arrive after its connection was closed, and is then ignored.
  const connection = current.connections.get(connectionId);
  if (!connection) return;
  if (state === "weak") tellOfWeakness(context, current, connection.userId);
  // People who have left are removed by `settleMedia`. Here only the network has failed: the side that opened the
  // connection opens a new one.
  if (state === "gone" && connection.calls) {
    // The old id is removed before `connect` adds a new one. If both sides did this, two
    // connections would replace one.
    context.push(endConnection(current, connectionId));
    connect(context, connection.userId);
  }
}

/**
 * The set belongs to the `CallMedia` of one room, so the same person can be told of again in the
 * next call.
 */
function tellOfWeakness({ organisation, me, push }: Context, { weak }: CallMedia, userId: UserId): void {
  if (weak.has(userId)) return;
  weak.add(userId);
  const networkTips = i18n.t("{a}的网络不佳", { a: readableName(organisation, me, userId) });
  push({ eventName: "voip/networkChanged", eventData: { isSelf: false, networkTips } });
}

/** Screen sharing can also be ended by the browser or the desktop. */
function noteScreen(context: Context, current: CallMedia, isSent: boolean): void {
  const wasOpen = current.isScreenOpen;
  current.isScreenSent = isSent;
  // Only a change from open to not sent counts as an end. A screen that was not marked as open has
  // nothing to close.
  if (isSent || !wasOpen) return;
  // Cleared first, so that a second report of the same end does nothing.
  current.isScreenOpen = false;
  if (current.holder === "beRemote") tellLostDesktop(context);
  else stopPresenting(context);
}

function stopPresenting({ organisation, me, push }: Context): void {
  organisation.commit((change) => endPresentation(change, ownRoom(change, me), me));
  push({ eventName: "voip/shareDesktopEnd", eventData: {} });
}

/** After a lost connection old events arrive late: only those of the present room count. */
export function hearMediaMessage({ room, from, to, order: wanted }: MediaMessage, context: Context): Push[] {
  const { session, organisation } = context;
  const media = session.callMedia;
  // `media` is undefined before its first use in a room, and then nothing is accepted either.
  if (session.userId !== to || media?.room !== room) return [];
  const isIn = memberList(organisation, room).some(
    ({ userId, status }) => userId === from && status === Status.kEnterStatus,
  );
  if (!isIn) return [];
  switch (wanted.do) {
    case "connect": {
      // Collected before the new connection is added, or that one would be closed too. If the
      // sender had `a` and now sends `b`, the window is told to disconnect `a` and then to connect
      // `b`.
      const former = [...media.connections].filter(([, { userId }]) => userId === from);
      media.connections.set(wanted.connectionId, { userId: from, calls: false });
      // This client may have reported the refusal before the other one's window was open.
      if (media.holder === "beRemote" && media.desktop !== "offered") tellLostDesktop(context);
      // The message can be passed on unchanged, because `connect` wrote it from the receiver's
      // side: the sender as `userId`, and `calls` false.
      return [...former.map(([connectionId]) => endConnection(media, connectionId)), pushOf(media.holder, wanted)];
    }
    case "signal":
      // The id must belong to the sender, so one member cannot signal on the connection of
      // another.
      return media.connections.get(wanted.connectionId)?.userId === from ? [pushOf(media.holder, wanted)] : [];
    case "quality":
      // Counts only where this desktop is the one being shown in remote help.
      return media.holder === "beRemote" ? [pushOf(media.holder, wanted)] : [];
  }
}
