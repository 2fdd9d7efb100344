/*
 * Collects what a profile card needs to know about a person and the place of the click, then hands
 * it to whatever shows cards for this window. The conversation, if there is one, supplies the
 * nickname and the origin flags.
 */
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { CardHints, ProfileCard } from "../../../bridge/profileCard.ts";
import { UserProfileFromType, UserType } from "../../../common/codes/user.ts";
import { profileShowMode } from "../../../common/windowConfig.ts";
import { isExternalConv, isGroupConversation } from "../../lib/conversation/rules.ts";
import { inConversation } from "../../lib/conversation/userNames.ts";
import { Event } from "../../lib/event.ts";
import { isPooled } from "../../lib/windowAddress.ts";
import { windowProfileManager } from "../../store/windowProfileManager.ts";

interface Origin extends Omit<ProfileCard, "userInfo" | "event" | "fromConversationId">, CardHints {
  /** The conversation in which the person was met. It decides the nickname, and is told when the person is added. */
  conversation?: ConversationRecord;
}

/** Opens the card of a person. Does nothing for applications. */
export function openCard(
  event: MouseEvent,
  person: Partial<UserRecord> | undefined,
  { conversation, ...place }: Origin = {},
): void {
  // Types from `kApp` upwards count as applications. A missing type is taken as 0.
  if (!person?.userId || (person.userType ?? 0) >= UserType.kApp) return;
  const userInfo = inConversation(person as UserRecord, conversation);
  // `place` is spread last, so a caller can replace the defaults, such as `isFrom`.
  const card = {
    isSelfForceSend: true,
    showMode: profileShowMode.personal,
    isFrom: originIn(conversation),
    fromConversationId: conversation?.conversationId,
    ...place,
  };
  // A pooled window passes the card to the window manager, other windows raise an event of their
  // own.
  if (isPooled()) windowProfileManager.sendShowProfileEvent(userInfo, { ...card, event });
  else Event.$emit("showProfileWin", { params: { ...card, userInfo }, event });
}

/**
 * The result is a set of bits: a group with outsiders gives `group | external`. Readers have to
 * test it with `&`, not by equality.
 */
export function originIn(conversation: ConversationRecord | undefined): number {
  const { external, group, normal } = UserProfileFromType;
  if (!conversation) return normal;
  return (isGroupConversation(conversation) ? group : normal) | (isExternalConv(conversation) ? external : 0);
}
