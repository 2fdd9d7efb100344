import type { UserId } from "../../bridge/ids.ts";
import { ipcInvokeCurrentWindow, ipcSend } from "../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../bridge/people.ts";
import type { CardOrigin, PersonAction } from "../../bridge/profileCard.ts";
import { ContactSource, ExternalOperateType, UserProfileFromType } from "../../common/codes/user.ts";
import { Event } from "../lib/event.ts";
import type { CheckParams } from "../lib/permission/checker.ts";
import { ACTION } from "../lib/permission/constant.ts";
import { canOpenChatWith } from "../lib/permission/visiting.ts";
import { isPooled } from "../lib/windowAddress.ts";
import { externalContactTool } from "./externalContactTool.ts";
import { useUser } from "./modules/User.ts";
import { asPartOf, leadToChat } from "./switching/writingAhead.ts";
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
  if (isPooled()) {
    if (await canOpenChatWith(person)) showChatWith(person.userId);
  } else {
    ipcInvokeCurrentWindow("focus"); // the card may have been in a window of its own
    visit(person);
  }
}

/**
 * Opens the chat from any tab of the main window. What is typed from now on belongs there, also while it is asked
 * whether the person may be written to.
 */
export function visit(person: UserRecord): Promise<boolean> {
  return leadToChat(async (isWanted, opening) => {
    if (!(await canOpenChatWith(person)) || !isWanted()) return false;
    asPartOf(opening, () => showChatWith(person.userId));
    return true;
  });
}

/**
 * Opens the chat in the main window, whichever this one is. Only other windows ask the host: on that way, what is typed
 * at once would still go to the chat before.
 */
export function showChatWith(userId: UserId): void {
  if (isPooled()) ipcSend("newConversitionByUserCard", [userId, useUser().currUserInfo.userId!]);
  else Event.$emit("showFound", { userId });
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
