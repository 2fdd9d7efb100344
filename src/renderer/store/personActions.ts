import { ipcSend } from "../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../bridge/people.ts";
import type { CardOrigin, PersonAction } from "../../bridge/profileCard.ts";
import { ContactSource, ExternalOperateType, UserProfileFromType } from "../../common/codes/user.ts";
import type { CheckParams } from "../lib/permission/checker.ts";
import { ACTION } from "../lib/permission/constant.ts";
import { canOpenChatWith } from "../lib/permission/visiting.ts";
import { externalContactTool } from "./externalContactTool.ts";
import { useUser } from "./modules/User.ts";
import { callPerson } from "./voipUtil.ts";

/**
 * Actions offered by a person's card. They run in the window below the card, because the card is closed before anything
 * can be explained.
 */
export function actOnPerson(action: PersonAction, person: UserRecord, origin: CardOrigin): void {
  if (action === "write") write(person);
  else if (action === "call") callPerson(person.userId);
  else add(person, origin);
}

async function write(person: UserRecord): Promise<void> {
  const me = useUser().currUserInfo.userId;
  if ((await canOpenChatWith(person)) && me) ipcSend("newConversitionByUserCard", [person.userId, me]);
}

function add(person: UserRecord, origin: CardOrigin): void {
  const { userId, MVOpenId: openId, corpanyId, corpany } = person;
  externalContactTool.doExternalPermissionOperation(
    { uid: userId, openId, corpanyId: corpanyId || corpany?.corpanyId, type: ExternalOperateType.kAdd },
    { action: ACTION.addContact, userId, openId, ...wayTo(person, origin) },
  );
}

/** Where the person was met, which a contact request tells the other side. */
function wayTo(
  { MVOpenId, senderOfPersonalCard }: UserRecord,
  { isFrom = 0, fromConversationId: conversationId }: CardOrigin,
): Pick<CheckParams, "addFrom" | "senderUserId" | "conversationId"> {
  const { addNewExternal, group, personCard } = UserProfileFromType;
  if (isFrom & addNewExternal && MVOpenId) return { addFrom: ContactSource.search };
  if (isFrom & personCard) {
    return { addFrom: ContactSource.card, senderUserId: senderOfPersonalCard, conversationId };
  }
  if (isFrom & group) return { addFrom: ContactSource.group, conversationId };
  return { addFrom: ContactSource.singleChat };
}
