import { randomUUID } from "node:crypto";
import type { DriveCommands } from "../../bridge/commands/drive.ts";
import type { DriveQuestion, DriveQuestions, DriveRequest, DriveWishes } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import type { Push } from "../events.ts";

/*
 * The drive's pages may be served by any client, so what they ask of a person goes to this person's own client by the
 * organisation's file. The answer comes back there.
 */

const SECONDS_KEPT = 24 * 60 * 60;

/** Answers the id by which to look for the answer. */
export function askPerson<Name extends DriveQuestion>(
  organisation: Organisation,
  person: UserId,
  question: Name,
  asked: DriveQuestions[Name]["asked"],
): string {
  const requestId = randomUUID();
  organisation.commit((change) => {
    change.run`DELETE FROM drive_questions WHERE asked < unixepoch() - ${SECONDS_KEPT}`;
    change.run`INSERT INTO drive_questions (id, person, question) VALUES (${requestId}, ${person}, ${question})`;
    const push = { eventName: question, eventData: { data: { ...asked, requestId } } } as unknown as Push;
    change.announce("pushTo", { userIds: [person], push });
  });
  return requestId;
}

/** Nothing as long as the person has neither chosen nor cancelled. */
export function answerTo(organisation: Reader, person: UserId, requestId: string): object | undefined {
  const known = organisation.row<{ answer: string }>`
    SELECT answer FROM drive_questions WHERE id = ${requestId} AND person = ${person} AND answer <> ''`;
  return known && JSON.parse(known.answer);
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

type AnswerCommand = DriveQuestion | "cabora/kelvo_onDiscussWindowClose" | "cabora/kelvo_onDiscussWindowHide";

export const answering: Handlers<Pick<DriveCommands, AnswerCommand>> = {
  "cabora/kelvo_selectContacts": keepAnswer,
  "cabora/kelvo_selectContactsForMVDrive": keepAnswer,
  "cabora/kelvo_forwardDocumentsToKelvo": keepAnswer,
  "cabora/kelvo_showForwardDialogForNotaros": keepAnswer,

  "cabora/kelvo_onDiscussWindowHide": ({ docId, conversationId, conversationName }, { organisation, me }) =>
    organisation.commit(
      (change) =>
        change.run`INSERT OR REPLACE INTO hidden_discussions VALUES (${me}, ${docId}, ${conversationId}, ${conversationName})`,
    ),

  "cabora/kelvo_onDiscussWindowClose": ({ docId = "", conversationId }, { organisation, me }) =>
    organisation.commit(
      (change) =>
        change.run`
        DELETE FROM hidden_discussions
        WHERE person = ${me} AND conversation = ${conversationId} AND ${docId} IN ('', document)`,
    ),
};

/** The first answer counts. */
function keepAnswer({ request_data, ...answer }: { request_data: DriveRequest }, { organisation, me }: Context): void {
  organisation.commit(
    (change) =>
      change.run`
      UPDATE drive_questions SET answer = ${JSON.stringify(answer)}
      WHERE id = ${String(request_data?.data?.requestId)} AND person = ${me} AND answer = ''`,
  );
}
