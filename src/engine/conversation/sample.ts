import type { UserId } from "../../bridge/ids.ts";
import { RoomFlag } from "../../common/codes/conversation.ts";
import { ContentType, MessageFlag } from "../../common/codes/message.ts";
import { singleChatOf } from "../../common/conversationKind.ts";
import type { Writer } from "../data/database.ts";
import { idAt } from "../message/ids.ts";
import { newestNumber, store } from "../message/posting.ts";
import { addAllToIndex } from "../message/searchIndex.ts";
import { contentWritten } from "../message/written.ts";
import { membersLine } from "./lines.ts";
import type { RoomId } from "./rooms.ts";
import { atWork, EVENING } from "./sampleDays.ts";
import { addApplications, assistantsNews, type Said } from "./sampleNews.ts";
import { type Line, officeTalks, privateTalks, projectTalks } from "./sampleTalk.ts";
import { membersIn, seatPeople, unseatPeople } from "./seats.ts";

interface Group {
  name: string;
  members: string[];
  talks: Line[][];
  talksADay: number;
  flag?: number;
  outside?: "none" | "outerConv" | "mvConv";
  notice?: string;
  isDismissed?: boolean;
}

const PROJECT = ["linxiaoyu", "chenzhiyuan", "xuwenbo", "gaoyuanhang", "dingruoshui"];
const OFFICE = ["shenjiashu", "linxiaoyu", "gusiqi", "luozimo", "tangyutong", "chengyifan"];

const groups: Group[] = [
  {
    name: "平台迁移专项组",
    members: [...PROJECT, "zhouruotong", "hejingyi", "jiangyuan", "mengzhaoyang"],
    talks: projectTalks,
    talksADay: 2,
    notice: "第三轮演练：周六 22:00 开始。割接期间请保持电话畅通。",
  },
  {
    name: "信息化部",
    members: [
      ...OFFICE,
      "chenzhiyuan",
      "xuwenbo",
      "gaoyuanhang",
      "jiangyuan",
      "mengzhaoyang",
      "bailuzhou",
      "yenanxing",
      "fengxuejian",
      "danielbrandt",
    ],
    talks: officeTalks,
    talksADay: 1,
    flag: RoomFlag.fMaskIsDepartment,
  },
  { name: "", members: ["linxiaoyu", "chenzhiyuan", "zhouruotong"], talks: projectTalks, talksADay: 0.3 },
  {
    name: "数据开放平台试点",
    members: ["zhouruotong", "linxiaoyu", "lutinglan", "inesmoreau"],
    talks: projectTalks,
    talksADay: 0.5,
  },
  {
    name: "午饭去哪吃",
    members: ["tangyutong", "linxiaoyu", "luozimo", "fengxuejian", "bailuzhou"],
    talks: officeTalks,
    talksADay: 0.6,
  },
  { name: "爬山小分队", members: OFFICE, talks: officeTalks, talksADay: 0.2 },
  {
    name: "Larkfield calibration",
    members: ["emmalindqvist", "linxiaoyu", "tomasokafor", "jianghuaiyuan", "yaojiayin", "inesmoreau", "danielbrandt"],
    talks: projectTalks.slice(-1),
    talksADay: 0.2,
  },
  {
    name: "年会筹备",
    members: [
      "fangzhixia",
      "linxiaoyu",
      "songyiming",
      "wenyining",
      "ouyangjing",
      "jiyunshu",
      "yaojiayin",
      "fengxuejian",
    ],
    talks: officeTalks,
    talksADay: 0.3,
  },
  { name: "旧系统下线", members: ["linxiaoyu"], talks: officeTalks.slice(-1), talksADay: 0.05 },
  {
    name: "年报视觉设计",
    members: ["linxiaoyu", "jimingxuan", "qiaoanna", "fengxuejian"],
    talks: officeTalks.slice(3),
    talksADay: 0.4,
    outside: "outerConv",
  },
  {
    name: "新居装修",
    members: ["linxiaoyu", "康乐"],
    talks: privateTalks.slice(1, 3),
    talksADay: 0.1,
    outside: "mvConv",
  },
  {
    name: "春季团建",
    members: ["fangzhixia", "linxiaoyu", "songyiming"],
    talks: officeTalks,
    talksADay: 0.1,
    isDismissed: true,
  },
];

/** Pairs of people with a single chat. */
const pairs: [one: string, other: string, talksADay: number][] = [
  ["linxiaoyu", "chenzhiyuan", 0.8],
  ["linxiaoyu", "zhouruotong", 0.6],
  ["linxiaoyu", "hejingyi", 0.3],
  ["linxiaoyu", "xuwenbo", 0.4],
  ["linxiaoyu", "shenjiashu", 0.2],
  ["linxiaoyu", "gusiqi", 0.1],
  ["linxiaoyu", "tangyutong", 0.3],
  ["linxiaoyu", "emmalindqvist", 0.1],
  ["linxiaoyu", "fangzhixia", 0.1],
  ["linxiaoyu", "jimingxuan", 0.2],
  ["chenzhiyuan", "xuwenbo", 0.3],
  ["chenzhiyuan", "gaoyuanhang", 0.3],
  ["zhouruotong", "hejingyi", 0.3],
];

const DAY = 24 * 60 * 60;
const DAYS = 28;
const WORKDAYS = 20;
/** Voice messages of the last days have not been played yet. */
const UNHEARD_DAYS = 7;
const FIRST_HOUR = 9;
const HOURS = 9;

/** Adds four weeks of conversations between the people of a new organisation. */
export function addConversations(organisation: Writer): void {
  addApplications(organisation);
  const now = Math.floor(Date.now() / 1000);
  const people = new Map(
    organisation.rows<{ account: string; id: UserId }>`
      SELECT CASE account WHEN '' THEN name ELSE account END AS account, id FROM people`.map(({ account, id }) => [
      account,
      id,
    ]),
  );
  const person = (account: string): UserId => {
    const id = people.get(account);
    if (!id) throw new Error(`Nobody is called ${account}`);
    return id;
  };
  const said = [
    ...groups.flatMap((group, index) => groupTalk(organisation, group, index, person, now)),
    ...pairs.flatMap(([one, other, talksADay]) => {
      const members = [person(one), person(other)];
      const room = singleChatOf(members[0]!, members[1]!) as string as RoomId;
      const isOutside = organisation.row`
        SELECT 1 FROM people AS one JOIN people AS other ON one.company <> other.company
        WHERE one.id = ${members[0]!} AND other.id = ${members[1]!}`;
      organisation.run`
        INSERT INTO rooms (id, owner, outside) VALUES (${room}, ${members[0]!}, ${isOutside ? "outerConv" : "none"})`;
      seatPeople(organisation, room, members);
      return talk(organisation, { room, members, talks: privateTalks, talksADay, now });
    }),
    ...assistantsNews(organisation, person("linxiaoyu"), now),
    ...assistantsNews(organisation, person("chenzhiyuan"), now),
  ];
  said.sort((one, other) => one.time - other.time);
  for (const [count, { time, ...message }] of said.entries())
    store(organisation, { ...message, time, id: idAt(time, count) });
  addAllToIndex(organisation, 0);
  for (const { name } of groups.filter(({ isDismissed }) => isDismissed)) dismiss(organisation, name);
  readAlmostAll(organisation, person("linxiaoyu"));
}

function dismiss(organisation: Writer, name: string): void {
  const { id, owner } = organisation.row<{ id: RoomId; owner: UserId }>`
    SELECT id, owner FROM rooms WHERE name = ${name}`!;
  const others = membersIn(organisation, id).filter((userId) => userId !== owner);
  organisation.run`UPDATE rooms SET flag = flag | ${RoomFlag.fMaskDismiss} WHERE id = ${id}`;
  unseatPeople(organisation, id, others);
}

function groupTalk(
  organisation: Writer,
  { name, members, talks, talksADay, flag = 0, outside = "none", notice = "", isDismissed }: Group,
  index: number,
  person: (account: string) => UserId,
  now: number,
): Said[] {
  const ids = members.map(person);
  const owner = ids[0]!;
  const room = `${outside === "none" ? "R" : "E"}:${10_000_000_000_000_000_000n + BigInt(index)}` as RoomId;
  const time = now - (DAYS + 1) * DAY;
  organisation.run`
    INSERT INTO rooms (id, name, owner, flag, outside, notice, notice_time, notice_author) VALUES (
      ${room}, ${name}, ${owner}, ${flag}, ${outside}, ${JSON.stringify(notice ? [{ type: "text", content: notice }] : [])},
      ${notice ? now - 3 * DAY : 0}, ${notice ? owner : ""})`;
  seatPeople(organisation, room, ids);
  const isLarge = ids.length > 6;
  if (isLarge) organisation.run`UPDATE seats SET is_admin = 1 WHERE room = ${room} AND person = ${ids[1]!}`;
  const created = membersLine(organisation, ContentType.kCreateRoom, ids.slice(1, isLarge ? -1 : undefined));
  const events: Said[] = [{ time, room, sender: owner, content: created }];
  if (isLarge) {
    const content = membersLine(organisation, ContentType.kAddRoomMember, ids.slice(-1));
    events.push({ time: atWork(now, 7, EVENING), room, sender: ids[1]!, content });
  }
  if (isDismissed) {
    const content = { contentType: ContentType.kContentRoomDismissGeneral, controlContent: "" } as const;
    events.push({
      time: atWork(now, 1, EVENING),
      room,
      sender: owner,
      content,
      sentence: { text: "群主已解散该群聊" },
    });
  }
  if (notice) {
    const richMessage = [{ atUserId: "0" as UserId }, { text: ` ${notice}` }];
    const content = { contentType: ContentType.TEXT, richMessage };
    events.push({ time: atWork(now, 3, EVENING), room, sender: owner, content, flag: MessageFlag.kRoomNotice });
  }
  return [...events, ...talk(organisation, { room, members: ids, talks, talksADay, now })];
}

interface Talking {
  room: RoomId;
  members: readonly UserId[];
  talks: readonly Line[][];
  talksADay: number;
  now: number;
}

/** Distributes conversations over the working hours of four weeks. In lively chats the last one has just ended. */
function talk(organisation: Writer, { room, members, talks, talksADay, now }: Talking): Said[] {
  const fitting = talks.filter(
    (lines) => members.length === 1 || lines.every(({ speaker }) => speaker < members.length),
  );
  const count = Math.max(1, Math.round(DAYS * talksADay));
  return Array.from({ length: count }, (_, index) => {
    const isLast = index === count - 1 && talksADay >= 0.5;
    const hour = FIRST_HOUR + ((index * 7 + room.length + members.length * 3) % HOURS);
    const begin = isLast
      ? now - (5 + members.length) * 60
      : atWork(now, WORKDAYS - Math.floor((index / count) * WORKDAYS), hour);
    const lines = fitting[(index + members.length) % fitting.length]!;
    // Each conversation begins with another person.
    const turned = members.map((_, place) => members[(place + index) % members.length]!);
    return lines.map(
      ({ speaker, text }, place): Said => ({
        time: begin + place * 50 + ((index * 13) % 40),
        room,
        sender: turned[speaker % turned.length]!,
        content: contentWritten(organisation, text, turned),
      }),
    );
  }).flat();
}

/** Marks almost everything as read: a few messages stay unread, one of them a mention. */
function readAlmostAll(organisation: Writer, me: UserId): void {
  const now = newestNumber(organisation);
  organisation.run`UPDATE seats SET read_to = ${now}, marks_seen_to = ${now}`;
  const unread = [
    { name: "平台迁移专项组", count: 5 },
    { name: "午饭去哪吃", count: 2 },
    { name: "年报视觉设计", count: 3 },
  ];
  for (const { name, count } of unread) {
    organisation.run`
      UPDATE seats SET read_to = mark.number, marks_seen_to = mark.number FROM (
        SELECT number FROM messages JOIN rooms ON rooms.id = room WHERE name = ${name}
        ORDER BY number DESC LIMIT 1 OFFSET ${count}) AS mark
      WHERE person = ${me} AND room = (SELECT id FROM rooms WHERE name = ${name})`;
  }
  organisation.run`
    UPDATE seats SET is_pinned = 1 WHERE person = ${me} AND room = (SELECT id FROM rooms WHERE name = '平台迁移专项组')`;
  organisation.run`
    UPDATE seats SET is_muted = 1 WHERE person = ${me} AND room = (SELECT id FROM rooms WHERE name = '爬山小分队')`;
  organisation.run`
    UPDATE seats SET is_saved = 1 WHERE person = ${me} AND room = (SELECT id FROM rooms WHERE name = '信息化部')`;
  organisation.run`
    INSERT OR IGNORE INTO marks (message, person, is_confirmed, is_heard)
    SELECT number, person, 1, time < unixepoch() - ${UNHEARD_DAYS * DAY} FROM messages JOIN seats ON seats.room = messages.room
    WHERE counts AND sender <> person AND number <= read_to`;
  organisation.run`
    UPDATE messages SET confirmations = (SELECT count(*) FROM marks WHERE message = number AND is_confirmed)`;
}
