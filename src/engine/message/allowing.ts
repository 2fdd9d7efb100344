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
 * Stores the work only if this person may write in the conversation at that very moment: others remove and mute people
 * while a file is on its way.
 */
export function commitIfAllowed<Result>(
  context: Pick<Context, "organisation" | "me">,
  conversationId: ConversationId,
  work: (change: Change) => Result,
): Result {
  const outcome = context.organisation.commit((change) => {
    const objection = objectionTo(change, context.me, conversationId);
    if (!objection) return { result: work(change) };
    return { refusal: refuseAloud(change, context, conversationId, objection) };
  });
  if (outcome.refusal) throw outcome.refusal;
  return outcome.result;
}

/** Whoever is muted also gets a line in the chat: pages give the text back to its writer when they see it. */
function refuseAloud(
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
    // From nobody's session: it comes like a message from the group.
    post(change, { room, sender: me, reader: me, content: line, session: undefined });
    tellRoom(change, room, { only: [me] });
  }
  return new Refusal(FAILED, controlContent, {}, { isTold: isLine });
}
