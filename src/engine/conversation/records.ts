import type { ConversationMember, ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { ConversationStatusEnum, RoomFlag } from "../../common/codes/conversation.ts";
import { MessageFlag } from "../../common/codes/message.ts";
import { APP_FOLDER, EXTERNAL_FOLDER, isFolder } from "../../common/conversationKind.ts";
import type { Reader } from "../data/database.ts";
import { conversationOf, isGroup, type RoomId, roomOf } from "./rooms.ts";

/** Longer titles would be cut off anyway. */
export const NAMES_IN_A_TITLE = 10;

const MOST_CALLS = 20;

interface Seat {
  room: RoomId;
  name: string;
  owner: UserId;
  flag: number;
  hasOrder: number;
  outside: ConversationRecord["externalType"];
  isHiddenApp: number;
  keepsName: number;
  notice: string;
  noticeTime: number;
  noticeAuthor: UserId;

  isMember: number;
  leftBySelf: number;
  removedAt: number | null;
  /** Removed from the list, and no message has come since. Messages that the person has deleted count too. */
  isPutAway: number;
  touched: number;
  isMarkedUnread: number;
  isPinned: number;
  isMuted: number;
  isSaved: number;
  marksSeenTo: number;

  lastNumber: number | null;
  lastId: MessageId | null;
  lastTime: number | null;
  /** Number of unread messages, and the first of them. */
  unread: string;
  importantUsers: string;
  invitations: number;
  /** Messages that mention this person or everybody, the newest first. */
  mentions: string;
  /** Messages that ask for a read receipt, the newest first. */
  receipts: string;
  /** The latest stretch of messages that were passed over: how many, and the first of them. */
  missed: string | null;
  /** Those among them that mention this person or ask for a receipt, the oldest first. */
  missedMentions: string;

  iconUrl: string | null;
  homeUrl: string | null;
}

/**
 * Records of these conversations for one person, in the order of `rooms`. Those to which the person does not belong are
 * left out.
 */
export function recordsOfRooms(organisation: Reader, viewer: UserId, rooms: readonly RoomId[]): ConversationRecord[] {
  const members = membersOf(organisation, viewer, rooms);
  const seats = seatsOf(organisation, viewer, rooms);
  return seats.map((seat) => {
    const folder = conversationOf(seat.room);
    const record = recordOf(seat, { viewer, people: members.get(seat.room) ?? [], organisation });
    return isFolder(folder) ? { ...record, ...folderFields(organisation, viewer, folder, seat) } : record;
  });
}

/** All conversations in a folder, also those that were removed from the list. */
export function roomsInside(organisation: Reader, viewer: UserId, folder: ConversationId): RoomId[] {
  const rooms = organisation.rows<{ room: RoomId }>`
    SELECT room FROM seats JOIN rooms ON id = room WHERE person = ${viewer}
      AND CASE WHEN ${folder} = ${APP_FOLDER} THEN is_hidden_app ELSE outside <> 'none' END`;
  return rooms.map(({ room }) => room);
}

export function isInList({ status }: ConversationRecord): boolean {
  return (
    status === ConversationStatusEnum.kConversationActiveStatus ||
    status === ConversationStatusEnum.kConversationExitStatus
  );
}

function seatsOf(organisation: Reader, viewer: UserId, rooms: readonly RoomId[]): Seat[] {
  const important =
    organisation.row<{ value: string }>`
      SELECT value FROM personal_values WHERE owner = ${viewer} AND key = 'importantContacts'`?.value ?? "[]";
  return organisation.rows<Seat>`
    SELECT seats.room, coalesce(app_name(apps.id, apps.name), rooms.name) AS name, owner, rooms.flag, has_order AS hasOrder, outside, is_hidden_app AS isHiddenApp,
      keeps_name AS keepsName, notice, notice_time AS noticeTime, notice_author AS noticeAuthor,
      is_member AS isMember, left_by_self AS leftBySelf, removed_at AS removedAt, touched,
      removed_at IS NOT NULL AND NOT EXISTS (SELECT 1 FROM messages AS since
        WHERE since.room = seats.room AND since.number > removed_at AND since.number <= until
          AND since.reader IN ('', ${viewer})
      ) AS isPutAway,
      is_marked_unread AS isMarkedUnread, is_pinned AS isPinned, is_muted AS isMuted, is_saved AS isSaved,
      marks_seen_to AS marksSeenTo,
      last.number AS lastNumber, last.id AS lastId, last.time AS lastTime,
      (SELECT json_array(count(*), unread.id, min(unread.number)) FROM messages AS unread
        WHERE unread.room = seats.room AND unread.number > read_to AND unread.number <= until
          AND unread.sender <> ${viewer} AND unread.counts
          AND NOT EXISTS (SELECT 1 FROM marks
            WHERE message = unread.number AND person = ${viewer} AND (is_deleted OR is_heard))
      ) AS unread,
      CASE WHEN ${important} = '[]' THEN '[]' ELSE
        (SELECT json_group_array(DISTINCT unread.sender) FROM messages AS unread
          WHERE unread.room = seats.room AND unread.number > max(read_to, marks_seen_to) AND unread.number <= until
            AND unread.counts AND unread.sender IN (SELECT value FROM json_each(${important}))
            AND NOT EXISTS (SELECT 1 FROM marks WHERE message = unread.number AND person = ${viewer} AND is_heard))
      END AS importantUsers,
      (SELECT count(*) FROM messages AS invitation
        WHERE invitation.reader = ${viewer} AND invitation.room = seats.room AND invitation.number > marks_seen_to
          AND invitation.kind = 1029 AND NOT invitation.flag & ${MessageFlag.kHasRead}
      ) AS invitations,
      (SELECT json_group_array(json_object('number', message, 'id', id, 'atMe', atMe, 'atAll', atAll)) FROM (
        SELECT message, said.id, max(mentions.person <> '0') AS atMe, max(mentions.person = '0') AS atAll
        FROM mentions JOIN messages AS said ON said.number = message
        WHERE mentions.room = seats.room AND message > max(read_to, marks_seen_to) AND message <= seats.until
          AND mentions.person IN (${viewer}, '0') AND said.sender <> ${viewer} AND said.counts
          AND NOT EXISTS (SELECT 1 FROM marks WHERE marks.message = said.number AND marks.person = ${viewer} AND is_deleted)
        GROUP BY message ORDER BY message DESC LIMIT ${MOST_CALLS})
      ) AS mentions,
      (SELECT json_group_array(json_object('number', number, 'id', id)) FROM (
        SELECT number, id FROM messages AS asked
        WHERE asked.room = seats.room AND asked.number > max(read_to, marks_seen_to) AND asked.number <= seats.until
          AND asked.flag & 16384 AND asked.sender <> ${viewer} AND asked.counts
          AND NOT EXISTS (SELECT 1 FROM marks WHERE message = asked.number AND person = ${viewer} AND is_confirmed)
        ORDER BY number DESC LIMIT ${MOST_CALLS})
      ) AS receipts,
      (SELECT json_array(count(*), skipped.id, min(skipped.number)) FROM missed
        CROSS JOIN messages AS skipped ON skipped.room = missed.room AND skipped.number >= missed.first
          AND skipped.number < missed.until AND skipped.sender <> ${viewer} AND skipped.counts
          AND NOT EXISTS (SELECT 1 FROM marks
            WHERE message = skipped.number AND person = ${viewer} AND (is_deleted OR is_heard))
        WHERE missed.person = ${viewer} AND missed.room = seats.room
        GROUP BY missed.place ORDER BY missed.place LIMIT 1
      ) AS missed,
      (SELECT json_group_array(json_object('number', said.number, 'id', said.id,
          'atMe', EXISTS (SELECT 1 FROM mentions WHERE mentions.room = said.room AND message = said.number AND person = ${viewer}),
          'atAll', EXISTS (SELECT 1 FROM mentions WHERE mentions.room = said.room AND message = said.number AND person = '0'),
          'wantsReceipt', said.flag & 16384 AND NOT EXISTS (SELECT 1 FROM marks
            WHERE message = said.number AND person = ${viewer} AND is_confirmed)))
        FROM missed_calls JOIN messages AS said ON said.number = missed_calls.message
        WHERE missed_calls.person = ${viewer} AND missed_calls.room = seats.room
          AND said.sender <> ${viewer} AND said.counts
          AND NOT EXISTS (SELECT 1 FROM marks WHERE message = said.number AND person = ${viewer} AND is_deleted)
      ) AS missedMentions,
      apps.icon AS iconUrl, apps.home_url AS homeUrl
    FROM json_each(${JSON.stringify(rooms)}) AS wanted
    CROSS JOIN seats ON seats.person = ${viewer} AND seats.room = wanted.value
    JOIN visible_rooms AS rooms ON rooms.viewer = seats.person AND rooms.id = seats.room
    LEFT JOIN apps ON rooms.id GLOB 'O:*' AND apps.id = CAST(owner AS INTEGER)
    LEFT JOIN messages AS last ON last.number = (
      SELECT number FROM messages AS newest
      WHERE newest.room = seats.room AND newest.number > after AND newest.number <= until
        AND newest.reader IN ('', ${viewer})
        AND NOT EXISTS (SELECT 1 FROM hidden_messages WHERE message = newest.number AND person = ${viewer})
      ORDER BY newest.number DESC LIMIT 1)
    ORDER BY wanted.key`;
}

type Member = Omit<ConversationMember, "isAdmin" | "isUserDeleted"> & {
  room: RoomId;
  isAdmin: number;
  isUserDeleted: number;
};

function membersOf(organisation: Reader, viewer: UserId, rooms: readonly RoomId[]): Map<RoomId, ConversationMember[]> {
  const members = organisation.rows<Member>`
    SELECT room, person AS userId, nick_name AS nickName, is_admin AS isAdmin, gag AS gagType,
      people.type AS userType, people.status = 'left' AS isUserDeleted
    FROM json_each(${JSON.stringify(rooms)}) AS wanted
    CROSS JOIN visible_members AS members ON members.viewer = ${viewer} AND members.room = wanted.value
    CROSS JOIN people ON people.id = person
    ORDER BY wanted.key, place`;
  const byRoom = new Map<RoomId, ConversationMember[]>();
  for (const { room, userId, nickName, isAdmin, gagType, userType, isUserDeleted } of members) {
    const list = byRoom.get(room) ?? [];
    if (list.length === 0) byRoom.set(room, list);
    // Written without object spread, which is several times slower: there may be 25,000 members.
    list.push({ userId, nickName, isAdmin: isAdmin === 1, gagType, userType, isUserDeleted: isUserDeleted === 1 });
  }
  return byRoom;
}

interface Mention {
  number: number;
  id: MessageId;
  atMe: number;
  atAll: number;
}

const missedIn = ({ missed }: Pick<Seat, "missed">): [count: number, firstId: MessageId | null] =>
  missed === null ? [0, null] : JSON.parse(missed);
const unreadIn = ({ unread }: Pick<Seat, "unread">): [count: number, firstId: MessageId | null] => JSON.parse(unread);

interface MentionsAndReceipts {
  mentions: Mention[];
  receipts: Pick<Mention, "number" | "id">[];
}

/** The unseen messages that mention this person or want a receipt, the oldest first. */
function mentionsAndReceiptsIn({
  mentions,
  receipts,
  missedMentions,
}: Pick<Seat, "mentions" | "receipts" | "missedMentions">): MentionsAndReceipts {
  const missed: (Mention & { wantsReceipt: number })[] = JSON.parse(missedMentions);
  return {
    mentions: [...missed.filter(({ atMe, atAll }) => atMe || atAll), ...JSON.parse(mentions).reverse()],
    receipts: [...missed.filter(({ wantsReceipt }) => wantsReceipt), ...JSON.parse(receipts).reverse()],
  };
}

interface Surroundings {
  organisation: Reader;
  viewer: UserId;
  /** With the viewer, even if they have left. */
  people: ConversationMember[];
}

function recordOf(seat: Seat, { organisation, viewer, people }: Surroundings): ConversationRecord {
  const [unreadCount, firstUnreadId] = unreadIn(seat);
  const [missedCount, firstMissedId] = missedIn(seat);
  const { mentions, receipts } = mentionsAndReceiptsIn(seat);
  const conversationId = conversationOf(seat.room);
  const isDefaultName = isGroup(seat.room) && seat.name === "";
  const memberList = seat.isMember ? people : people.filter(({ userId }) => userId !== viewer);
  return {
    conversationId,
    name: seat.name,
    isDefaultName,
    titleIdList: isDefaultName ? peopleInTitle(organisation, seat.room, people) : [],
    status: statusOf(seat),
    memberList,
    count: memberList.length,
    creatorId: seat.owner,
    flag: flagOf(seat),
    orderType: seat.hasOrder,
    externalType: seat.outside,
    isHiddenApp: seat.isHiddenApp === 1,
    modifyTime: Math.max(seat.lastTime ?? 0, seat.touched),
    unreadCount: Math.max(unreadCount, seat.isMarkedUnread),
    firstUnreadId: firstUnreadId ?? "",
    missedCount,
    ...(firstMissedId && { firstMissedId }),
    markUnRead: seat.isMarkedUnread === 1,
    isStickied: seat.isPinned === 1,
    isBlocked: seat.isMuted === 1,
    isCollect: seat.isSaved === 1,
    lastMessageId: seat.lastId ?? ("0" as MessageId),
    lastMessageSendTime: seat.lastTime ?? 0,
    notice: JSON.parse(seat.notice),
    noticeTime: seat.noticeTime,
    noticeUserid: seat.noticeAuthor,
    importantUsers: JSON.parse(seat.importantUsers),
    hasAtMe: mentions.some(({ atMe }) => atMe),
    mentionIds: mentions.map(({ id }) => id),
    hasAtAll: mentions.some(({ atAll }) => atAll),
    hasRecieptMessage: receipts.length > 0,
    receiptIds: receipts.map(({ id }) => id),
    inviteMsgCount: seat.invitations,
    isForbidModify: seat.keepsName === 1,
    isNotInConversation: seat.isMember === 0,
    isAlreadyExitGroupConversation: seat.leftBySelf === 1,
    ...(seat.homeUrl !== null && {
      appId: seat.owner,
      iconUrl: seat.iconUrl ?? "",
      iconRealUrl: "",
      homeUrl: seat.homeUrl,
    }),
  };
}

/** Whoever is the only one left in a group knows it by those who were there last. */
function peopleInTitle(organisation: Reader, room: RoomId, people: readonly ConversationMember[]): UserId[] {
  if (people.length > 1) return people.slice(0, NAMES_IN_A_TITLE).map(({ userId }) => userId);
  const last = organisation.rows<{ person: UserId }>`
    SELECT person FROM seats WHERE room = ${room}
      AND until >= (SELECT max(until) FROM seats WHERE room = ${room} AND NOT is_member)
    ORDER BY place LIMIT ${NAMES_IN_A_TITLE}`;
  return last.map(({ person }) => person);
}

export function flagOf({ room, flag, outside, isSaved }: Pick<Seat, "room" | "flag" | "outside" | "isSaved">): number {
  const isOfMessenger = outside === "mvConv" && isGroup(room);
  return flag | (isOfMessenger ? RoomFlag.fMaskMivoraExternalRoom : 0) | (isSaved ? RoomFlag.fMaskSaveToContacts : 0);
}

/** A conversation that was removed from the list returns with the next message. */
function statusOf({ isPutAway, isMember }: Seat): ConversationRecord["status"] {
  if (isPutAway) return ConversationStatusEnum.kConversationInactiveStatus;
  return isMember ? ConversationStatusEnum.kConversationActiveStatus : ConversationStatusEnum.kConversationExitStatus;
}

/**
 * A folder shows the newest message of all its conversations. It exists while it has any, and like a conversation it
 * returns to the list with the next message.
 */
function folderFields(
  organisation: Reader,
  viewer: UserId,
  folder: ConversationId,
  own: Seat,
): Partial<ConversationRecord> {
  const seats = seatsOf(organisation, viewer, roomsInside(organisation, viewer, folder));
  const inside = seats.filter((seat) => !seat.isPutAway);
  const newest = inside.reduce<Seat | undefined>(
    (latest, seat) => ((seat.lastNumber ?? 0) > (latest?.lastNumber ?? 0) ? seat : latest),
    undefined,
  );
  const removedAt = own.removedAt ?? 0;
  const isPutAway = removedAt > 0 && !hasNewsSince(organisation, viewer, inside, removedAt);
  const common: Partial<ConversationRecord> = {
    memberList: [],
    count: 0,
    status:
      inside.length > 0 && !isPutAway
        ? ConversationStatusEnum.kConversationActiveStatus
        : ConversationStatusEnum.kConversationInactiveStatus,
    lastMessageId: newest?.lastId ?? ("0" as MessageId),
    lastMessageSendTime: newest?.lastTime ?? 0,
    modifyTime: newest?.lastTime ?? inside.reduce((latest, { touched }) => Math.max(latest, touched), 0),
  };
  if (folder === APP_FOLDER) {
    const { unread } = organisation.row<{ unread: number }>`
      SELECT count(*) AS unread FROM json_each(${JSON.stringify(inside.map(({ room }) => room))}) AS wanted
      CROSS JOIN messages ON room = wanted.value AND counts AND sender <> ${viewer}
        AND number > (SELECT read_to FROM seats WHERE person = ${viewer} AND room = ${roomOf(APP_FOLDER, viewer)})`!;
    return { ...common, unreadCount: unread };
  }
  const isNew = (number: number) => number > own.marksSeenTo;
  const marked = inside.map(mentionsAndReceiptsIn);
  const mentions = marked.flatMap((inRoom) => inRoom.mentions).filter(({ number }) => isNew(number));
  return {
    ...common,
    unreadCount: inside.reduce(
      (sum, seat) => sum + (seat.isMuted ? 0 : Math.max(unreadIn(seat)[0], seat.isMarkedUnread)),
      0,
    ),
    hasAtMe: mentions.some(({ atMe }) => atMe),
    hasAtAll: mentions.some(({ atAll }) => atAll),
    hasRecieptMessage: marked.some(({ receipts }) => receipts.some(({ number }) => isNew(number))),
    importantUsers: [...new Set(inside.flatMap((seat): UserId[] => JSON.parse(seat.importantUsers)))],
    inviteMsgCount: inside.reduce((sum, { invitations }) => sum + invitations, 0),
  };
}

function hasNewsSince(organisation: Reader, viewer: UserId, seats: readonly Seat[], number: number): boolean {
  const news = organisation.row`
    SELECT 1 FROM json_each(${JSON.stringify(seats.map(({ room }) => room))}) AS wanted
    CROSS JOIN seats ON person = ${viewer} AND seats.room = wanted.value
    CROSS JOIN messages ON messages.room = seats.room AND number > ${number} AND number <= until
      AND reader IN ('', ${viewer})
    LIMIT 1`;
  return news !== undefined;
}

/** The folder that contains this conversation and has to be updated with it, if there is one. */
export function folderOf({ externalType, isHiddenApp }: ConversationRecord): ConversationId | undefined {
  if (externalType !== "none") return EXTERNAL_FOLDER;
  return isHiddenApp ? APP_FOLDER : undefined;
}
