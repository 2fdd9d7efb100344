import type { ConversationId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import { type Objection, objectionTo } from "../conversation/rights.ts";
import { roomOf } from "../conversation/rooms.ts";
import { tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import { post } from "./posting.ts";

/**
 * Carries out `work` if this person may still write in the conversation. While a file was uploaded, they may have been
 * removed or muted.
 */
export function commitIfAllowed<Result>(
  context: Pick<Context, "organisation" | "me">,
  conversationId: ConversationId,
  work: (change: Change) => Result,
): Result {
  const outcome = context.organisation.commit((change) => {
    const objection = objectionTo(change, context.me, conversationId);
    if (!objection) return { result: work(change) };
    return { refusal: refuseWithLine(change, context, conversationId, objection) };
  });
  if (outcome.refusal) throw outcome.refusal;
  return outcome.result;
}

/**
 * Refuses a message. People who are muted also get a line in the chat, after which pages put the text back into the
 * text box.
 */
function refuseWithLine(
  change: Change,
  { me }: Pick<Context, "me">,
  conversationId: ConversationId,
  { contentType, controlContent, isMuted }: Objection,
): Refusal {
  const isLine = isMuted || contentType !== ContentType.kContentTextControl;
  if (isLine) {
    const room = roomOf(conversationId, me);
    const line: MessageContent =
      contentType === ContentType.kContentTextControl
        ? { contentType, controlContent, controlType: 0, linkText: "", extraContent: "" }
        : { contentType, controlContent };
    // Without a session, so that pages treat it as a message from others.
    post(change, { room, sender: me, reader: me, content: line, session: undefined });
    tellRoom(change, room, { only: [me] });
  }
  return new Refusal(FAILED, controlContent, {}, { isTold: isLine });
}
