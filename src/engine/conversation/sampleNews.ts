/*
 * Registers three sample applications and builds the messages that one person has received from
 * applications, announcements and the file assistant. `addApplications` has to run before
 * `assistantsNews`, because the latter seats the person in a room for each row it finds in `apps`.
 * The messages are returned as plain entries with a room, a sender and a time. Nothing here posts
 * them.
 */
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { MeetingStatus } from "../../common/codes/meeting.ts";
import { ContentType } from "../../common/codes/message.ts";
import { FILE_ASSISTANT } from "../../common/conversationKind.ts";
import type { Writer } from "../data/database.ts";
import type { Sentence } from "../message/checking.ts";
import { contentWritten, pictureNamed } from "../message/written.ts";
import { lastingAddress } from "../sites/addresses.ts";
import { articlesWritten } from "../sites/announcements.ts";
import { type RoomId, roomOf } from "./rooms.ts";
import { atWork, EVENING } from "./sampleDays.ts";
import { seatAtOwnRooms } from "./seats.ts";

/** The assistant, an application that answers messages. */
export const ASSISTANT_APP = 3001;

/**
 * The order counts: the index becomes the place, so these get 10, 11 and 12. `isHidden` ends up as
 * a row in `hidden_apps`, from which `seatAtOwnRooms` marks the person's room with that
 * application.
 */
const apps = [
  { id: ASSISTANT_APP, name: "青禾助手", description: "有问题就问我", isHidden: false },
  { id: 3002, name: "班车通知", description: "每日班车时刻", isHidden: true },
  { id: 3003, name: "食堂菜单", description: "今天吃什么", isHidden: true },
];

/**
 * In seconds, like `now`. This is a plain 24 hours, whereas `atWork` skips weekends.
 */
const DAY = 24 * 60 * 60;

/**
 * One message that is yet to be posted. `time` is in seconds, and `room` is the id that `roomOf`
 * gives for this person, not the conversation id that pages use.
 */
export interface Said {
  time: number;
  room: RoomId;
  sender: UserId;
  content: MessageContent;
  sentence?: Sentence;
  flag?: number;
}

export function addApplications(organisation: Writer): void {
  for (const [place, { id, name, description, isHidden }] of apps.entries()) {
    organisation.run`
      INSERT INTO apps (id, agent, app_group, place, name, description, icon, home_url)
      VALUES (${id}, ${3_000_000 + id}, 1, ${10 + place}, ${name}, ${description}, '', '')`;
    if (isHidden) organisation.run`INSERT INTO hidden_apps (app) VALUES (${id})`;
  }
}

/** Messages from applications to one person. */
export function assistantsNews(organisation: Writer, me: UserId, now: number): Said[] {
  // Creates the rooms and seats that the entries below refer to. Existing ones are left as they
  // are, so a repeated call adds nothing twice.
  seatAtOwnRooms(organisation, me);
  // Counts back in working days: with 1 on a Monday, the message is from Friday, at 18:00 unless
  // another hour is given.
  const from = (
    conversationId: string,
    sender: string,
    workdaysAgo: number,
    content: MessageContent,
    hour = EVENING,
  ): Said => ({
    time: atWork(now, workdaysAgo, hour),
    room: roomOf(conversationId as ConversationId, me),
    sender: sender as UserId,
    content,
  });
  const text = (line: string) => contentWritten(organisation, line, [me]);
  const shuttle = (daysAgo: number) =>
    from("O:3002", "3002", daysAgo, text("今日班车：17:40、18:20、19:30，东门发车。"));
  // At 11:00, so the menu comes seven hours before the shuttle message of the same day, although
  // it stands after it in the list.
  const menu = (daysAgo: number) =>
    from("O:3003", "3003", daysAgo, text("今日推荐：糖醋小排、清炒时蔬、番茄牛腩。"), 11);
  // Not in order of time: the entry from 19 working days ago follows newer ones. Whoever needs
  // them in sequence has to sort by `time`.
  return [
    from(FILE_ASSISTANT, me, 4, text("!file 述职材料（初稿）.pptx 921600")),
    from(FILE_ASSISTANT, me, 2, text("!picture 250x1000 手机长截图")),
    from(
      `O:${ASSISTANT_APP}`,
      String(ASSISTANT_APP),
      4,
      text("你好，我是青禾助手。想查日程、找人或者随便聊聊，都可以直接问我。"),
    ),
    from(`O:${ASSISTANT_APP}`, String(ASSISTANT_APP), 19, text("!expired 班车时刻表（去年冬季）.pdf 204800")),
    from(`O:${ASSISTANT_APP}`, String(ASSISTANT_APP), 3, text("!preview 员工手册（仅供在线阅读）.pdf 716800"), 12),
    ...[1, 2, 3, 4].flatMap((daysAgo) => [shuttle(daysAgo), menu(daysAgo)]),
    from("ANNOUNCE", "ANNOUNCE", 4, articlesWritten(101, 102)),
    from("ANNOUNCE", "ANNOUNCE", 2, articlesWritten(103, 104, 105)),
    from(
      "Y:10085",
      "10085",
      1,
      {
        contentType: ContentType.kVoipMeetingTextCard,
        meetingId: "830415",
        meetingTitle: "迁移专项例会",
        theme: "迁移专项例会",
        creator: "陈志远",
        creatorId: "20000002" as UserId,
        creatorAvatorUrl: "",
        remark: "第三轮演练复盘",
        isVideo: true,
        meetingBeginTime: now - DAY,
        meetingEndTime: now - DAY + 3600,
        meetingMembers: [],
        meetingMvIdList: [],
        attach_list: [],
        meetingStatus: MeetingStatus.Finished,
        meetingAppoingType: 0,
      },
      13,
    ),
    from(`O:${ASSISTANT_APP}`, String(ASSISTANT_APP), 3, {
      contentType: ContentType.APP_TEXT_CARD,
      title: "遇到问题，先看这里",
      description: "找人、撤回消息、忘记密码，\n常见问题都在帮助页面里。",
      url: lastingAddress("home", "/help"),
      btnText: "",
    }),
    from("Y:10077", "10077", 6, {
      contentType: ContentType.kContentEmergency,
      mainTitle: "台风蓝色预警",
      mainDesc: "今晚 20 时起减少外出，关好门窗。",
      cardImageUrl: pictureNamed(organisation, "824x412 台风外围云系").url,
      cardImageRatio: 2,
      imageTextArea: { imageUrl: "", title: "", desc: "", type: 0, url: "" },
      verticalContentList: [{ title: "影响时间", desc: "今晚 20 时至明早 6 时" }],
      horizontalContentList: [{ keyName: "值班电话", value: "8000", type: 0, url: "" }],
      jumpList: [{ title: "查看值班安排", url: lastingAddress("news", "/101") }],
      cardAction: { type: 0, url: "" },
    }),
  ];
}
