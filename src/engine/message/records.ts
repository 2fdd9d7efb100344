/*
 * Turns stored message rows into the records that one particular viewer gets. A single query
 * applies the viewer's access rules and collects names, marks and mentions; each row then passes
 * through a conversion that cleans the content, puts its texts into words for the viewer and adds
 * the delivery fields. The same message can therefore give different records for its sender and
 * for others. Nothing is written to either database here.
 */
import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent, MessageFields, MessageRecord } from "../../bridge/message.ts";
import { ContentType, MessageFlag, TransferFailure } from "../../common/codes/message.ts";
import { UserType } from "../../common/codes/user.ts";
import { i18n } from "../../common/translator.ts";
import { conversationOf, type RoomId } from "../conversation/rooms.ts";
import type { Reader } from "../data/database.ts";
import { readable } from "./checking.ts";
import { type DeliveryState, presentState, unwrittenFailure } from "./deliveryStates.ts";
import { verdictOf } from "./fileCheck.ts";
import { isNoted } from "./outgoingFiles.ts";
import { withOwnPaths } from "./ownPaths.ts";
import { lineFor, reword } from "./wording.ts";

/**
 * Messages, people and seats are read from the organisation; the installation is consulted only to
 * find out whether a path was noted for an outgoing file.
 */
export interface Stores {
  organisation: Reader;
  installation: Reader;
}

/**
 * One row of the query in messagesById. The nullable columns come from left joins: a sender may
 * have no entry in people, and a viewer may have no marks on the message.
 */
interface StoredMessage {
  number: number;
  id: MessageId;
  clientId: string;
  room: RoomId;
  sender: UserId;
  kind: MessageContent["contentType"];
  flag: number;
  time: number;
  /**
   * Zero if the message was not revoked, otherwise the value passed on as revokeTime.
   */
  revoked: number;
  state: DeliveryState;
  recipients: number;
  confirmations: number;
  content: string;
  senderName: string | null;
  senderType: number | null;
  company: string | null;
  companyName: string | null;
  isConfirmed: number | null;
  isHeard: number | null;
  mentionsViewer: number;
}

/**
 * Kinds below 1000 that can still be neither forwarded nor combined. Kinds from 1000 on are
 * excluded by the number alone.
 */
const STAYS_HERE: readonly number[] = [
  ContentType.VOICE,
  ContentType.kPVMergeSingleMsg,
  ContentType.PersonalCard,
  ContentType.kRedPacket,
  ContentType.kCompanyRedPacket,
  ContentType.kMchRedPacketMsg,
  ContentType.kMinProgrameShareMsg,
  ContentType.UNSUPPORTED,
  ContentType.UNREADABLE,
  ContentType.kVoipMeetingTextCard,
  ContentType.kVoipMeetingMisscallCard,
  ContentType.kVoipTovanaTextCard,
  ContentType.kVoipTovanaMisscallCard,
  ContentType.kVoipMeetingVideoTextCard,
  ContentType.kVoipMeetingVideoMisscallCard,
  ContentType.kVoipMeetingAttach,
  ContentType.kPersonalFormMeetingStartNow,
];

const SEND_STATUS = { sending: "sending", sent: "sendOk", failed: "sendFail" } as const;

/** Records of these messages for one person, in the order of `ids`. Those that the person may not see are left out. */
export function messagesById(stores: Stores, viewer: UserId, ids: readonly MessageId[]): MessageRecord[] {
  const { organisation } = stores;
  // The ids travel as one JSON array, whose keys restore the order asked for. CROSS JOIN makes
  // SQLite begin with that list and look up each message, instead of scanning messages. The seat
  // limits what is visible: with after = 10 and until = 20, the viewer gets numbers 11 to 20. An
  // app is looked up as sender only if no person has that id.
  const stored = organisation.rows<StoredMessage>`
    SELECT messages.number, messages.id, client_id AS clientId, messages.room, sender, kind, messages.flag, time, revoked, state, recipients,
      confirmations, content, coalesce(people.name, app_name(apps.id, apps.name)) AS senderName, people.type AS senderType, company,
      companies.short_name AS companyName, marks.is_confirmed AS isConfirmed, marks.is_heard AS isHeard,
      EXISTS (SELECT 1 FROM mentions WHERE mentions.room = messages.room AND message = number
        AND mentions.person IN ('0', ${viewer})) AS mentionsViewer
    FROM json_each(${JSON.stringify(ids)}) AS asked
    CROSS JOIN messages ON messages.id = asked.value
    JOIN seats ON seats.person = ${viewer} AND seats.room = messages.room AND number > after AND number <= until
    LEFT JOIN people ON people.id = sender
    LEFT JOIN companies ON companies.id = company
    LEFT JOIN apps ON people.id IS NULL AND apps.id = CAST(sender AS INTEGER)
    LEFT JOIN marks ON marks.message = number AND marks.person = ${viewer}
    WHERE reader IN ('', ${viewer})
      AND NOT EXISTS (SELECT 1 FROM hidden_messages WHERE message = number AND hidden_messages.person = ${viewer})
    ORDER BY asked.key`;
  // The stored state is replaced by the present one before conversion, so that flag, sendStatus,
  // serverId and msgErrorCode all agree on it.
  return stored.map((message) =>
    recordOf(stores, { ...message, state: presentState(message.id, message.state) }, viewer),
  );
}

/** Kinds whose text is the same for everybody. It is stored in simplified Chinese. */
const KEPT_AS_KEYS: readonly ContentType[] = [
  ContentType.kAgreeChatPermissionsApplyNotify,
  ContentType.kApprovedChatPermissionsApplyNotify,
];

function recordOf({ organisation, installation }: Stores, message: StoredMessage, viewer: UserId): MessageRecord {
  const isOwn = message.sender === viewer;
  const stored = readable(message.content);
  // Takes out what must not reach the record as content: sentence and wording are only material
  // for the texts, and failure only feeds msgErrorCode.
  const { netStatus = 0, isContainSensitiveWords = false, sentence, wording = {}, failure, ...known } = stored;
  // A path survives only if the viewer sent the message and this installation noted the path for
  // this room. The result is a new object, which the steps below may change in place.
  const content = withOwnPaths(known, (path) => isOwn && isNoted(installation, message.room, path));
  reword(organisation, viewer, content, wording);
  if ("controlContent" in content && KEPT_AS_KEYS.includes(content.contentType)) {
    Object.assign(content, { controlContent: i18n.t(content.controlContent) });
  }
  // A sentence is worded anew for each viewer and replaces the stored text, in whichever of the
  // two fields the content has.
  if (sentence) {
    const line = lineFor(organisation, viewer, sentence, isOwn);
    if ("controlContent" in content) Object.assign(content, { controlContent: line });
    if ("word" in content) Object.assign(content, { word: line });
  }
  // Only the person who has added members is asked whether to share the history with them.
  if ("isShareHistoryMsg" in content && !isOwn) delete content.isShareHistoryMsg;
  const canGoOn = content.contentType < 1000 && !STAYS_HERE.includes(content.contentType);
  // Flags of the viewer and of the delivery are added to the stored ones by OR, so stored bits are
  // never cleared. Mentions do not count in one's own messages. With 5 recipients and 2
  // confirmations, readCount is 2 and unreadCount 3. For a failed message, a failure not yet
  // written takes precedence over the stored one, and the general code is the last resort.
  const fields: MessageFields = {
    messageId: message.id,
    serverId: message.state === "sent" ? message.id : "0",
    conversationId: conversationOf(message.room),
    flag:
      message.flag |
      (message.mentionsViewer && !isOwn ? MessageFlag.kHasAtMe : 0) |
      (message.isConfirmed ? MessageFlag.kHasConfirm : 0) |
      (message.revoked ? MessageFlag.kIsRevoke : 0) |
      (message.state === "failed" ? MessageFlag.kMessageSendFailed : 0),
    sender: message.sender,
    senderType: message.senderType ?? UserType.kApp,
    senderName: message.senderName ?? "",
    senderCorpanyId: message.company ?? "",
    senderCorpanyName: message.companyName ?? "",
    corpanyId: message.company ?? "",
    sendTime: message.time,
    receivedTime: message.time,
    sendStatus: isOwn ? SEND_STATUS[message.state] : "",
    hasRead: message.isHeard || isOwn ? 1 : 0,
    readCount: message.confirmations,
    unreadCount: message.recipients - message.confirmations,
    netStatus,
    isForwardableMessage: canGoOn,
    isCombinedableMessage: canGoOn,
    isSaasMessage: false,
    ...(message.revoked && { revokeTime: message.revoked }),
    msgErrorCode: message.state === "failed" ? (unwrittenFailure(message.id) ?? failure ?? TransferFailure.failed) : 0,
    clientId: message.clientId || message.id,
    sequence: message.number,
    serviceId: message.state === "sent" ? message.id : "",
    isContainSensitiveWords,
    ...verdictOf(message.id),
  };
  // The fields come last, so a content that holds an equally named property cannot override the
  // sender, the state or the ids.
  return { ...content, ...fields };
}
