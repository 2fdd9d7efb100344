import { randomUUID } from "node:crypto";
import type { DriveCommands } from "../../bridge/commands/drive.ts";
import type { DriveOrders, DriveQuestion, DriveQuestions, DriveRequest } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change, Organisation } from "../data/organisation.ts";
import type { Push } from "../events.ts";
import { type Chosen, carryOut, type Outcome, type Purpose, refusalOf } from "./choices.ts";

/*
 * Any client on this machine may serve the drive's pages. So a question to a person is written into the organisation's
 * file, shown by this person's own client, and answered there.
 */

const SECONDS_KEPT = 24 * 60 * 60;

/** Opens a dialog in the person's client. Whoever closes it has chosen nothing. */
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
    tellClient(change, person, push);
  });
}

export function sendOrder<Name extends keyof DriveOrders>(
  organisation: Organisation,
  person: UserId,
  eventName: Name,
  data: DriveOrders[Name]["data"],
): void {
  const push = { eventName, eventData: { data } } as unknown as Push;
  organisation.commit((change) => tellClient(change, person, push));
}

/** Browsers outside show the drive's pages also while their person's client does not run: nobody would hear it then. */
function tellClient(change: Change, person: UserId, push: Push): void {
  const isRunning = change.row`SELECT 1 FROM presences WHERE person = ${person}`;
  if (!isRunning) throw new Refusal(FAILED, i18n.t("请先在客户端登录"));
  change.announce("pushTo", { userIds: [person], push });
}

interface HiddenDiscussion {
  conversationId: string;
  name: string;
}

/** Chats about a document whose windows somebody has minimised. The document's page offers to open them again. */
export function hiddenDiscussions(organisation: Reader, person: UserId, document: string): HiddenDiscussion[] {
  return organisation.rows<HiddenDiscussion>`
    SELECT conversation AS conversationId, name FROM hidden_discussions WHERE person = ${person} AND document = ${document}`;
}

/** Removes a minimised chat from the document's page, or all of them if no conversation is named. */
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

/** Only the first answer counts. The result is shown by the client, because the page does not wait for it. */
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
