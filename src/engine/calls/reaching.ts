import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { VoipErrorType } from "../../common/codes/call.ts";
import { FAILED, Refusal } from "../answers.ts";
import { othersIn, provideSingleChat } from "../conversation/creating.ts";
import { conversationOf, isGroup } from "../conversation/rooms.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { chatRules } from "../profile/permissions.ts";
import { policy } from "../profile/policies.ts";

/** The table of codes has another number for it, which no text belongs to. */
const NOT_MY_CONTACT = 60;

interface Outsider {
  mayGoOutside: number;
  isMyContact: number;
  hasMe: number;
}

/** Who may not be written to cannot be rung either, but by those who share a group with them. */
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
    if (!isMyContact) throw new Refusal(NOT_MY_CONTACT);
    if (!hasMe) throw new Refusal(VoipErrorType.kSendMessageOtherNotYourFriend);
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
 * Where the call is written down. Two people have a chat of their own for it, also before they have ever used it and
 * when they were called from a group: the others there have nothing to do with it.
 */
export function homeOf(
  change: Change,
  me: UserId,
  others: readonly UserId[],
  conversation: ConversationId,
): ConversationId {
  if (others.length === 1) return conversationOf(provideSingleChat(change, me, others[0]!));
  return isGroup(conversation) && isMember(change, conversation, me) ? conversation : ("" as ConversationId);
}
