/*
 * Sends conversation changes to the engine and turns its answers into results for the caller: a
 * record, an id, a boolean or the raw answer. Creating, adding people and confirming an invitation
 * go through `authorised`, which can repeat the request after a renewed authorisation. A refusal
 * that is to be shown goes to `explain`, which opens a dialog and may lead on to the real-name
 * check. After creating or adding, a conversation that is to be opened is first loaded by its id
 * and then handed to `show`. The state held at module level is the listener that waits for a real
 * name.
 */
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { broadcast, onPush, removePushListener, request } from "../../../../bridge/ipcBridge.ts";
import type { AnyPush, ArgsOf, NativeResult, ResultOf } from "../../../../bridge/native.ts";
import { SERVER_ERROR } from "../../../../common/codes/serverError.ts";
import { EXTERNAL_FOLDER } from "../../../../common/conversationKind.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import { lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { error } from "../../../lib/log.ts";
import type { CheckResult } from "../../../lib/permission/checker.ts";
import { ACTION, CODE } from "../../../lib/permission/constant.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import type { ListMutations } from "./lists.ts";
import type { loadingActions } from "./loading.ts";
import type { openedConversation } from "./opened.ts";

type Loading = Pick<ReturnType<typeof loadingActions>, "refreshConversationById">;
type Opened = Pick<ReturnType<typeof openedConversation>, "setCurrConversation" | "SET_CURRENT_LEVEL">;

interface NewConversation {
  /** The other members. With one other person, or none, there is only one such chat, which is opened again. */
  userIds: UserId[];
  conversationName?: string;
  /** The other person of a chat of two that grows into a group. */
  otherUserId?: UserId;
  /**
   * Has an effect only together with `jumpTo`: false moves the view to the right level without
   * opening the conversation.
   */
  isSetCurrent?: boolean;
  jumpTo?: boolean;
  /** Called when the chat needed the person's real name first, and they have given it. */
  goOn?: () => void;
}

const isDone = ({ code }: NativeResult) => code === 0;

/**
 * Creates, changes and leaves conversations. The lists follow by the engine's pushes; each answer says whether it
 * worked.
 */
export function groupActions(
  lists: ListMutations,
  { refreshConversationById }: Loading,
  { setCurrConversation, SET_CURRENT_LEVEL }: Opened,
) {
  // Null stands for three outcomes: the authorisation was not renewed, the engine refused, or the
  // conversation was created but could not be loaded. The last two have led to a dialog by then.
  async function createConversation({
    userIds,
    conversationName = "",
    otherUserId,
    isSetCurrent = true,
    jumpTo = true,
    goOn,
  }: NewConversation): Promise<ConversationRecord | null> {
    const made = { userIds, conversationName, ...(otherUserId && { otherUserId }) };
    const answer = await authorised(() => requestInTime("conversation/createConversation", made));
    if (!answer) return null;
    // The answer's data is read only after code 0. The record itself is needed here, because
    // `show` chooses the level by it.
    const conversation = isDone(answer) && (await refreshConversationById(answer.data.conversationId));
    if (!conversation) {
      // With code 0 and no record there is no refusal to quote, so the fallback text serves.
      // `goOn` matters only for the real-name refusal.
      explain(answer, t("操作失败"), { goOn });
      return null;
    }
    if (jumpTo) await show(conversation, isSetCurrent);
    return conversation;
  }

  /** Answers the conversation's id when the people were added. */
  async function addConversationMembers({
    conversationId,
    userIds,
    jumpTo,
  }: {
    conversationId: ConversationId;
    userIds: UserId[];
    jumpTo?: boolean;
  }): Promise<ConversationId | null> {
    // Such a call is logged and ends without a request or a dialog.
    if (!conversationId || userIds.length === 0) {
      error("addConversationMembers invalid param");
      return null;
    }
    const answer = await authorised(() =>
      requestInTime("conversation/addConversationMembers", { conversationId, userIds }),
    );
    if (!answer) return null;
    if (!isDone(answer)) {
      explain(answer, t("添加失败"));
      return null;
    }
    // Nothing is loaded unless `jumpTo` is set. If loading finds nothing the view stays, but the
    // id is still returned, since the people have been added.
    const conversation = jumpTo && (await refreshConversationById(answer.data.conversationId));
    if (conversation) await show(conversation);
    return conversationId;
  }

  /** Answers the group in which the invited people are now. */
  async function confirmInvitation(asked: ArgsOf<"conversation/allowAddMembers">): Promise<ConversationId | null> {
    const answer = await authorised(() => requestInTime("conversation/allowAddMembers", asked));
    if (answer && isDone(answer)) return answer.data.conversationId;
    // A missing answer ends in null without a dialog, because the person has just declined the
    // authorisation.
    if (answer) explain(answer, t("操作失败"), { button: t("知道了") });
    return null;
  }

  async function show(conversation: ConversationRecord, isSetCurrent = true): Promise<void> {
    // External conversations are at level 1 of the chat view, others at 0. The level changes even
    // when the conversation itself is not opened.
    SET_CURRENT_LEVEL(["chat", isExternalConv(conversation) ? 1 : 0]);
    if (isSetCurrent) await setCurrConversation(conversation.conversationId);
  }

  /** Moves a conversation up among the latest ones. */
  async function moveUp(id: ConversationId): Promise<void> {
    // An external conversation takes its folder along: both ids get a new time in one request, so
    // the folder moves up with it. The reload has to come after that, to pick up the new time.
    const folder = isExternalConv(conversation_cache.getConv(id)) ? [EXTERNAL_FOLDER] : [];
    await updateConversationTime({ conversationIds: [id, ...folder] });
    await refreshConversationById(id);
  }

  // False also stands for a conversation that is not listed. Having left already counts as success
  // and sends no request.
  async function exitGroupConversation(conversationId: ConversationId): Promise<boolean> {
    if (!lists.entryOf(conversationId)) {
      error(`exitGroupConversation: no conversation ${conversationId}`);
      return false;
    }
    if (conversation_cache.getConv(conversationId)?.isAlreadyExitGroupConversation) return true;
    return requestInTime("conversation/exitGroupConversation", { conversationId }).then(isDone);
  }

  async function updateConversationName(change: ArgsOf<"conversation/updateConversationName">): Promise<boolean> {
    const answer = await requestInTime("conversation/updateConversationName", change);
    if (!isDone(answer)) {
      explain(answer, t("操作失败"));
      return false;
    }
    // Somebody else may have given it another name since.
    if (lists.entryOf(change.conversationId)) await refreshConversationById(change.conversationId);
    // Sent only after the engine has accepted the name, and even if the conversation is not listed
    // here. It carries the requested change, not the reloaded record, with the current time as its
    // sequence number.
    broadcast({ eventName: "renderSync/update_conversation_name", eventData: change, pushSeq: Date.now() });
    return true;
  }

  /** Its draft is kept, and is there when it is opened again. */
  async function removeConversation(
    conversationId: ConversationId,
  ): Promise<ResultOf<"conversation/removeConversation">> {
    const answer = await requestInTime("conversation/removeConversation", { conversationId });
    // A refusal leaves the entry in the list. The caller gets the engine's answer either way and
    // has to look at its code.
    if (isDone(answer)) lists.REMOVE_CONVERSATION(conversationId);
    return answer;
  }

  return {
    createConversation,
    showConversation: show,
    moveUp,
    addConversationMembers,
    confirmInvitation,
    exitGroupConversation,
    updateConversationName,
    removeConversation,
    deleteConversationMessages,

    removeConversationMembers,
    // This and the next four hand the engine's answer back as it is: no refusal is shown here, so
    // the caller has to check the code.
    resortConversationMember: (order: ArgsOf<"conversation/resortConversationMember">) =>
      requestInTime("conversation/resortConversationMember", order),
    publishConversationNotice: (notice: ArgsOf<"conversation/publishConversationNotice">) =>
      requestInTime("conversation/publishConversationNotice", notice),
    setTopConversation: (change: ArgsOf<"conversation/topConversation">) =>
      requestInTime("conversation/topConversation", change),
    blockConversation: (change: ArgsOf<"conversation/blockConversation">) =>
      requestInTime("conversation/blockConversation", change),
    setCollected: (change: ArgsOf<"conversation/setCollected">) => requestInTime("conversation/setCollected", change),
    updateConversationTime,
  };
}

/** A refusal is shown to the person. */
async function removeConversationMembers(change: ArgsOf<"conversation/removeConversationMembers">): Promise<boolean> {
  const answer = await requestInTime("conversation/removeConversationMembers", change);
  if (!isDone(answer)) explain(answer, t("操作失败"));
  return isDone(answer);
}

const updateConversationTime = (change: ArgsOf<"conversation/updateConversationTime">) =>
  request("conversation/updateConversationTime", change).then(isDone);

async function deleteConversationMessages(
  conversationId: ConversationId,
): Promise<ResultOf<"message/deleteConversationMessages">> {
  // The folder's row may be showing a message of this conversation, so both cached last messages
  // are dropped. This happens before the request and does not depend on its outcome.
  if (isExternalConv(conversation_cache.getConv(conversationId))) {
    for (const id of [conversationId, EXTERNAL_FOLDER]) lastMessageCache.deleteWithConvId(id);
  }
  return requestInTime("message/deleteConversationMessages", { conversationId });
}

/** Asks again after the person has authorised it. Nothing when they do not. */
async function authorised<Answer extends NativeResult>(ask: () => Promise<Answer>): Promise<Answer | undefined> {
  // At most two requests are sent: the second answer is returned as it is, even if it asks for
  // authorisation again. Other codes go straight back to the caller.
  const answer = await ask();
  if (answer.code !== SERVER_ERROR.QZErrQZMVNeedRefreshToken) return answer;
  const renewal = { action: ACTION.externalChat, onlyAuth: true, authExpired: true };
  const { code } = await new Promise<CheckResult>((resolve) => $permission.checkPermission(renewal, resolve));
  return code === CODE.success ? ask() : undefined;
}

/** Waits for the real name that was asked for last. */
let awaitName: ((push: AnyPush) => void) | undefined;

/** Answers what ends the wait: a name that is given later, for something else, leads nowhere. */
function onceNamed(goOn: () => void): () => void {
  // One listener waits at a time. Without this, two chats requested in a row would both go on
  // after a single name.
  if (awaitName) removePushListener(awaitName);
  const hear = ({ eventName }: AnyPush) => {
    if (eventName !== "renderSync/verifyRealName") return;
    // Ending comes before `goOn`, so that a further name does not start the same chat twice.
    end();
    goOn();
  };
  const end = () => removePushListener(hear);
  awaitName = hear;
  onPush(hear);
  return end;
}

/** Shows why something was refused. One refusal leads to an authorisation instead, after which `goOn` is called. */
function explain(
  answer: NativeResult,
  fallback: string,
  { button = t("确定"), goOn }: { button?: string; goOn?: () => void } = {},
): void {
  const { $dialog } = appHelper.getContext();
  if (answer.code === SERVER_ERROR.QZErrQZMVOutRoomNotRealName) {
    const question = {
      type: "info" as const,
      title: t("创建前需实名认证"),
      message: t("为了方便对方准确识别你，创建外部会话前请先完成实名认证。"),
      buttons: [t("取消"), t("确定")],
    };
    // This `answer` is the dialog's and hides the engine's. Index 1 is the second button, 确定; any
    // other result does nothing.
    $dialog.show(question, (answer) => {
      if (!("index" in answer && answer.index === 1)) return;
      // The wait starts only now, together with the window, which gets the function that ends it.
      // Without `goOn` the window gets undefined and no listener is added.
      windowManager.showVerifyRealNameWin(goOn && onceNamed(goOn));
    });
  } else {
    $dialog.show({ type: "warning", title: "", message: reasonOf(answer, fallback), buttons: [button] });
  }
}
