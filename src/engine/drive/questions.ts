import { randomUUID } from "node:crypto";
import type { DriveCommands } from "../../bridge/commands/drive.ts";
import type { DriveQuestion, DriveQuestions, DriveRequest, DriveWishes } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import type { Push } from "../events.ts";
import { type Chosen, carryOut, type Outcome, type Purpose, refusalOf } from "./choices.ts";

/*
 * The drive's pages may be served by any client, so what they ask of a person goes to this person's own client by the
 * organisation's file. The answer comes back there.
 */

const SECONDS_KEPT = 24 * 60 * 60;

/** What is chosen then is for this purpose. Whoever thinks better of it chooses nothing. */
export function askPerson<Name extends DriveQuestion>(
  organisation: Organisation,
  person: UserId,
  question: Name,
  asked: DriveQuestions[Name]["asked"],
  purpose: Purpose,
): void {
  const requestId = randomUUID();
  organisation.commit((change) => {
    change.run`DELETE FROM drive_questions WHERE asked < unixepoch() - ${SECONDS_KEPT}`;
    change.run`
      INSERT INTO drive_questions (id, person, question, purpose)
      VALUES (${requestId}, ${person}, ${question}, ${JSON.stringify(purpose)})`;
    const push = { eventName: question, eventData: { data: { ...asked, requestId } } } as unknown as Push;
    change.announce("pushTo", { userIds: [person], push });
  });
}

export function wish<Name extends keyof DriveWishes>(
  organisation: Organisation,
  person: UserId,
  eventName: Name,
  data: DriveWishes[Name]["data"],
): void {
  const push = { eventName, eventData: { data } } as unknown as Push;
  organisation.commit((change) => change.announce("pushTo", { userIds: [person], push }));
}

interface HiddenDiscussion {
  conversationId: string;
  name: string;
}

/** What somebody has minimised: the document's page offers to open it again. */
export function hiddenDiscussions(organisation: Reader, person: UserId, document: string): HiddenDiscussion[] {
  return organisation.rows<HiddenDiscussion>`
    SELECT conversation AS conversationId, name FROM hidden_discussions WHERE person = ${person} AND document = ${document}`;
}

/** The document's page offers it no longer. Without a conversation: none of them. */
export function forgetHidden(organisation: Organisation, person: UserId, document: string, conversation = ""): void {
  organisation.commit(
    (change) => change.run`
      DELETE FROM hidden_discussions
      WHERE person = ${person} AND ${document} IN ('', document) AND ${conversation} IN ('', conversation)`,
  );
}

type AnswerCommand = DriveQuestion | "cabora/kelvo_onDiscussWindowClose" | "cabora/kelvo_onDiscussWindowHide";

export const answering: Handlers<Pick<DriveCommands, AnswerCommand>> = {
  "cabora/kelvo_selectContacts": takeAnswer("cabora/kelvo_selectContacts"),
  "cabora/kelvo_selectContactsForMVDrive": takeAnswer("cabora/kelvo_selectContactsForMVDrive"),
  "cabora/kelvo_forwardDocumentsToKelvo": takeAnswer("cabora/kelvo_forwardDocumentsToKelvo"),
  "cabora/kelvo_showForwardDialogForNotaros": takeAnswer("cabora/kelvo_showForwardDialogForNotaros"),

  "cabora/kelvo_onDiscussWindowHide": ({ docId, conversationId, conversationName }, { organisation, me }) =>
    organisation.commit((change) => {
      change.run`
        INSERT OR REPLACE INTO hidden_discussions (person, document, conversation, name)
        VALUES (${me}, ${docId}, ${conversationId}, ${conversationName})`;
    }),

  "cabora/kelvo_onDiscussWindowClose": ({ docId = "", conversationId }, { organisation, me }) =>
    forgetHidden(organisation, me, docId, conversationId),
};

/** The first answer counts. What comes of it is said in the client: the page does not wait. */
function takeAnswer(question: DriveQuestion) {
  return ({ request_data, ...chosen }: Chosen & { request_data: DriveRequest }, context: Context): void => {
    const { organisation, me, push } = context;
    const known = organisation.commit(
      (change) => change.row<{ purpose: string }>`
        DELETE FROM drive_questions
        WHERE id = ${String(request_data?.data?.requestId)} AND person = ${me} AND question = ${question}
        RETURNING purpose`,
    );
    if (!known) return;
    let outcome: Outcome | undefined;
    const message = refusalOf(() => {
      outcome = carryOut(JSON.parse(known.purpose), chosen, context);
    });
    const data = message === undefined ? outcome : { message };
    if (data) push({ eventName: "cabora/kelvo_showToast", eventData: { data } });
  };
}
