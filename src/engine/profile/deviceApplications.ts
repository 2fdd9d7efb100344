import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { ApplicationState } from "../../common/codes/signIn.ts";
import { roomOf } from "../conversation/rooms.ts";
import type { Change } from "../data/organisation.ts";

/** The conversation in which administrators hear of applications. */
export const ADMINISTRATION = "ADMIN" as ConversationId;
const SECONDS_OPEN = 24 * 60 * 60;

/** A person's request to sign in on a new device. */
export interface Application {
  id: string;
  person: UserId;
  device: string;
  state: number;
}

/** With the messages by which administrators know of it: they show the new state. */
export type ApplicationChange = Application & { messages: MessageId[] };

/** Ends applications that no administrator has decided in a day. There is no server to do it: every client looks for them. */
export function endApplications(change: Change): void {
  const ended = change.rows<Application>`
    UPDATE device_applications SET state = ${ApplicationState.expired}
    WHERE state = ${ApplicationState.open} AND time < unixepoch() - ${SECONDS_OPEN}
    RETURNING CAST(id AS TEXT) AS id, person, device, state`;
  for (const application of ended) tellState(change, application);
}

export function tellState(change: Change, application: Application): void {
  const { id, person, state } = application;
  const rooms = administratorsFor(change, person).map((administrator) => roomOf(ADMINISTRATION, administrator));
  const messages = change.rows<{ id: MessageId }>`
    UPDATE messages SET content = json_set(content, '$.state', ${state})
    WHERE room IN (SELECT value FROM json_each(${JSON.stringify(rooms)})) AND kind = ${ContentType.BRIX_TEAM}
      AND content ->> '$.id' = ${id}
    RETURNING id`;
  change.announce("applicationChanged", { ...application, messages: messages.map((message) => message.id) });
}

export const administratorsFor = (change: Change, person: UserId): UserId[] =>
  change.rows<{ id: UserId }>`
    SELECT id FROM people WHERE is_administrator AND status = 'member'
      AND company = (SELECT company FROM people WHERE id = ${person})`.map(({ id }) => id);
