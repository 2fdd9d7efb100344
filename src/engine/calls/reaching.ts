import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { VoipErrorType } from "../../common/codes/call.ts";
import { FAILED, Refusal } from "../answers.ts";
import { othersIn, provideSingleChat } from "../conversation/creating.ts";
import { conversationOf, isGroup } from "../conversation/rooms.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { chatRules } from "../profile/permissions.ts";
import { policy } from "../profile/policies.ts";

interface Outsider {
  mayGoOutside: number;
  isMyContact: number;
  hasMe: number;
}

/**
 * Refuses calls to people to whom `me` may not write. Members of the group from which they are called are the
 * exception.
 */
export function refuseUnreachable(
  organisation: Reader,
  me: UserId,
  others: readonly UserId[],
  conversation: ConversationId,
): void {
  othersIn({ organisation, me }, others);
  const outsiders = organisation.rows<Outsider>`
    SELECT may_go_outside AS mayGoOutside,
      EXISTS (SELECT 1 FROM outside_contacts WHERE owner = ${me} AND person = people.id) AS isMyContact,
      EXISTS (SELECT 1 FROM outside_contacts WHERE owner = people.id AND person = ${me}) AS hasMe
    FROM people WHERE id IN (SELECT value FROM json_each(${JSON.stringify(others)}))
      AND company <> (SELECT company FROM people WHERE id = ${me})`;
  if (outsiders.length > 0 && !mayGoOutside(organisation, me)) throw new Refusal(VoipErrorType.kSendMessageYouCloseExt);
  for (const { mayGoOutside, isMyContact, hasMe } of outsiders) {
    if (!mayGoOutside) throw new Refusal(VoipErrorType.kSendMessageOtherCloseExt);
    if (!isMyContact) throw new Refusal(VoipErrorType.kSendMessageOtherNotYourFriend);
    if (!hasMe) throw new Refusal(VoipErrorType.kSendMessageYouNotOtherFriend);
  }
  const strangers = isGroup(conversation)
    ? others.filter((other) => !isMember(organisation, conversation, other))
    : others;
  if (chatRules({ organisation, me }, strangers).some(({ rule }) => rule !== "open")) throw new Refusal(FAILED);
}

function mayGoOutside(organisation: Reader, me: UserId): boolean {
  const isAllowed = organisation.row`SELECT 1 FROM people WHERE id = ${me} AND may_go_outside`;
  return policy(organisation, "allowsOutsideContacts") && isAllowed !== undefined;
}

export function isMember(organisation: Reader, conversation: ConversationId, person: UserId): boolean {
  const seat = organisation.row`SELECT 1 FROM seats WHERE person = ${person} AND room = ${conversation} AND is_member`;
  return seat !== undefined;
}

/**
 * The conversation that records the call. For two people it is their single chat, even if it does not exist yet or one
 * has called the other from a group: it does not concern the rest of the group.
 */
export function conversationOfCall(
  change: Change,
  me: UserId,
  others: readonly UserId[],
  conversation: ConversationId,
): ConversationId {
  if (others.length === 1) return conversationOf(provideSingleChat(change, me, others[0]!));
  return isGroup(conversation) && isMember(change, conversation, me) ? conversation : ("" as ConversationId);
}
