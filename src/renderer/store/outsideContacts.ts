import { request } from "../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { SERVER_ERROR } from "../../common/codes/serverError.ts";
import { ExternalOperateType } from "../../common/codes/user.ts";
import { agrees, toast } from "../lib/appHelper.ts";
import { ACTION } from "../lib/permission/constant.ts";
import { reasonOf } from "../lib/reasonOf.ts";
import { t } from "../lib/translator.ts";
import { windowManager } from "../lib/windowManager.ts";
import { externalContactTool } from "./externalContactTool.ts";
import { useContact } from "./modules/Contact.ts";
import { useSetting } from "./modules/Setting.ts";

// Contacts in other companies. Each function answers whether it has succeeded. If not, the person has been told why.

/** Afterwards, each of the two has the other one as a contact. */
export const acceptApplication = (person: UserRecord, reason?: string) =>
  operate(person, ExternalOperateType.kAgree, reason);

export const deleteApplication = (person: UserRecord, reason?: string) =>
  operate(person, ExternalOperateType.kDeleteApply, reason);

/** Removes the marks last, so that they are kept if removing the contact fails. */
export async function removeContact(person: UserRecord): Promise<boolean> {
  const { isFavourite, isImportant } = await marksOf(person);
  if (!(await operate(person, ExternalOperateType.kDeleteFriend))) return false;
  const userIds = [person.userId];
  if (isImportant) await useSetting().operationImportantContacts({ opt: "delete", userIds });
  if (isFavourite) await useContact().changeFrequentContacts({ userIds, isAdd: false });
  return true;
}

/** How the signed-in person has marked a contact. */
export async function marksOf({ userId }: UserRecord): Promise<{ isFavourite: boolean; isImportant: boolean }> {
  const [favourite, important] = await Promise.all([
    request("conversation/isFrequentContact", { userId }),
    request("profile/OperationImportantContacts", { operation: "query", userIds: [userId] }),
  ]);
  return {
    isFavourite: favourite.code === 0 && favourite.data.result,
    isImportant: important.code === 0 && important.data.isImportantContact === true,
  };
}

async function operate(
  { userId, MVOpenId: openId, corpany }: UserRecord,
  type: ExternalOperateType,
  reason?: string,
): Promise<boolean> {
  const isAccepting = type === ExternalOperateType.kAgree;
  const result = await externalContactTool.doExternalPermissionOperation(
    { uid: userId, openId, corpanyId: corpany?.corpanyId, type, reason },
    isAccepting ? { action: ACTION.acceptContact, userId } : { action: ACTION.externalChat },
    isAccepting,
  );
  if (result?.code === 0) return true;
  // Without a result the person has been told why. An expired authorisation is being renewed.
  if (!result || result.code === externalContactTool.ErrorCode.authExpired) return false;
  const message = reasonOf(result, t("操作失败，请重试！"));
  if (result.code !== SERVER_ERROR.KAddNeedVerifyRealName) toast(message);
  else if (await agrees({ title: t("添加前需实名认证"), message })) windowManager.showVerifyRealNameWin();
  return false;
}
