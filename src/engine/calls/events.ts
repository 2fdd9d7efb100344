/*
 * Decides which pushes this client gets when something changes in a call. Each handler returns a
 * list, which is empty when there is nothing to tell.
 */
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { EventHandlers, Push } from "../events.ts";
import { type MediaMessage, settleMedia } from "./media.ts";
import { hearMediaMessage } from "./mediaNews.ts";
import { isMember } from "./reaching.ts";

export interface CallEvents {
  /** A push for these members of a room. */
  callNews: { userIds: UserId[]; push: Push };
  mediaMessage: MediaMessage;
  groupCallChanged: { conversation: ConversationId };
}

export const callEventHandlers: EventHandlers<CallEvents> = {
  callNews: ({ userIds, push }, context) => {
    const { userId: me } = context.session;
    // `settleMedia` runs even if the news is addressed to others, since the change may still
    // require closing a connection or the camera here.
    return [...(me && userIds.includes(me) ? [push] : []), ...settleMedia(context)];
  },
  mediaMessage: hearMediaMessage,
  groupCallChanged: ({ conversation }, { session, organisation }) =>
    session.userId && isMember(organisation, conversation, session.userId)
      ? [{ eventName: "meeting/bannerDidUpdated", eventData: {} }]
      : [],
};
