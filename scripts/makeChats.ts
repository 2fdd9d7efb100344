import type { UserId } from "../src/bridge/ids.ts";
import type { MessageContent } from "../src/bridge/message.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { singleChatOf } from "../src/common/conversationKind.ts";
import { membersLine } from "../src/engine/conversation/lines.ts";
import { conversationOf, type RoomId } from "../src/engine/conversation/rooms.ts";
import { officeTalks, privateTalks, projectTalks } from "../src/engine/conversation/sampleTalk.ts";
import { seatPeople } from "../src/engine/conversation/seats.ts";
import type { Writer } from "../src/engine/data/database.ts";
import type { Organisation } from "../src/engine/data/organisation.ts";
import { idAt } from "../src/engine/message/ids.ts";
import { newestNumber, store } from "../src/engine/message/posting.ts";
import { addAllToIndex } from "../src/engine/message/searchIndex.ts";
import { contentWritten } from "../src/engine/message/written.ts";

const GROUP_NAMES = ["周例会", "需求评审", "值班交接", "数据核对", "培训报名", "接口联调", "采购跟进", "上线保障"];
const LONG_CHAT = "R:11000000000000000000" as RoomId;
const LARGE_GROUP = "R:11000000000000000001" as RoomId;
const MOST_MEMBERS = 3000;
const MINUTE = 60;

export interface ChatCounts {
  conversations: number;
  /** The number of messages in the longest chat, which has messages of every kind. */
  messages: number;
  /** The number of messages in each other chat. */
  lines?: number;
}

/** Adds many conversations for a person, among them a long one and one with many members. */
export function addChats(
  organisation: Organisation,
  account: string,
  { conversations, messages, lines = 4 }: ChatCounts,
): void {
  organisation.commit((change) => {
    const people = change.rows<{ id: UserId }>`
      SELECT people.id FROM people AS me CROSS JOIN people ON me.account = ${account} AND people.company = me.company
      WHERE people.status = 'member' ORDER BY people.id = me.id DESC, people.id DESC`.map(({ id }) => id);
    const [me, ...others] = people as [UserId, ...UserId[]];
    const contents = contentsOfEveryKind(change, others);
    const now = Math.floor(Date.now() / 1000);
    // New messages come after the existing ones. With the same second and number they would get the same id.
    const before = newestNumber(change);
    let count = before;
    const say = (room: RoomId, members: readonly UserId[], time: number, content: MessageContent) => {
      count += 1;
      store(change, { room, sender: members[(count * 7) % members.length]!, content, time, id: idAt(time, count) });
    };

    const long = [me, ...others.slice(0, 8)];
    addGroup(change, LONG_CHAT, "五万条消息", long);
    for (let index = 0; index < messages; index++) {
      say(LONG_CHAT, long, now - (messages - index) * 3 * MINUTE, contents[(index * 7919) % contents.length]!);
    }
    const crowd = [me, ...others.slice(0, MOST_MEMBERS - 1)];
    addGroup(change, LARGE_GROUP, "全院通知", crowd);
    const texts = contents.filter(({ contentType }) => contentType === ContentType.TEXT);
    for (let index = 0; index < 100; index++)
      say(LARGE_GROUP, crowd, now - (100 - index) * MINUTE, texts[index % texts.length]!);

    for (let index = 2; index < conversations; index++) {
      const other = others[index % others.length]!;
      const single = singleChatOf(me, other) as string as RoomId;
      const isGroup = index % 2 === 0 || change.row`SELECT 1 FROM rooms WHERE id = ${single}` !== undefined;
      const members = isGroup ? [me, ...others.slice(index % 900, (index % 900) + 1 + (index % 12))] : [me, other];
      const room = isGroup ? (`R:${11_000_000_000_000_000_000n + BigInt(index)}` as RoomId) : single;
      addGroup(change, room, isGroup ? `${GROUP_NAMES[index % GROUP_NAMES.length]} ${index}` : "", members);
      for (let line = 0; line < lines; line++) {
        say(room, members, now - index * 7 * MINUTE + line * 20, texts[(index + line) % texts.length]!);
      }
    }
    addAllToIndex(change, before);
    // The messages of the last day stay unread.
    change.run`
      UPDATE seats SET read_to = ${newestNumber(change)}, marks_seen_to = ${newestNumber(change)}
      WHERE person = ${me} AND (SELECT max(time) FROM messages WHERE messages.room = seats.room) < ${now - 1440 * MINUTE}`;
    change.run`
      UPDATE seats SET read_to = ${newestNumber(change)} - 30 WHERE person = ${me} AND room = ${LONG_CHAT}`;
  });
}

function addGroup(change: Writer, room: RoomId, name: string, members: readonly UserId[]): void {
  change.run`INSERT INTO rooms (id, name, owner) VALUES (${room}, ${name}, ${members[0]!})`;
  seatPeople(change, room, members);
}

function contentsOfEveryKind(change: Writer, people: readonly UserId[]): MessageContent[] {
  const written = (line: string) => contentWritten(change, line, people);
  const talks = [...projectTalks, ...officeTalks, ...privateTalks].flat().map(({ text }) => written(text));
  const pictures = [
    [1000, 250],
    [250, 1000],
    [800, 600],
    [640, 960],
    [1280, 720],
    [120, 90],
    [48, 48],
    [2000, 1500],
  ].map(([width, height]) => written(`!picture ${width}x${height} ${width} 乘 ${height}`));
  const [picture] = pictures;
  const preview = picture && "url" in picture ? picture.url : "";
  const person = people[0]!;
  const site = "https://oa.qinghe.example/";
  const others: MessageContent[] = [
    {
      contentType: ContentType.EMOTION,
      emotionUrl: preview,
      emotionDescription: "",
      emotionGroupId: "",
      width: 120,
      height: 120,
    },
    {
      contentType: ContentType.FORWARD,
      forwardMessage: {
        title: "群聊的聊天记录",
        count: 2,
        isShareHistory: false,
        messages: ["收到", "好的，谢谢"].map((text, index) => ({
          type: ContentType.TEXT,
          richMessage: [{ text }],
          time: 1_790_000_000 + index * 30,
          sender: people[index]!,
          uin: people[index]!,
          saasUin: "",
          from: "",
          name: index ? "周若彤" : "陈志远",
          corpanyId: "",
          corpanyName: "",
          conversationId: conversationOf(LONG_CHAT),
          avatarUrl: "",
          showConvNickName: false,
          netStatus: 0,
        })),
      },
    },
    {
      contentType: ContentType.PersonalCard,
      vid: person,
      name: "陈志远",
      englishName: "Zhiyuan Chen",
      corpName: "青禾研究院",
      job: "平台架构师",
      imageUrl: "",
      isExternal: false,
    },
    { contentType: ContentType.kPVMergeSingleMsg, word: "通话时长 03:12", inviteType: 1, recordType: 5 },
    {
      contentType: ContentType.APP_TEXT_CARD,
      title: "审批提醒",
      description: "你有 1 条待办",
      url: "https://oa.qinghe.example/1",
      btnText: "查看",
    },
    {
      contentType: ContentType.APPNEWS,
      articles: [
        { title: "本周院务简报", content: "平台迁移进入第三轮演练", url: site, previewImageUrl: preview, uniqid: "1" },
      ],
    },
    {
      contentType: ContentType.LINK,
      title: "迁移方案",
      description: "",
      url: site,
      previewImageUrl: preview,
      notaro: { documentType: 0, mainid: "", mainidDesc: "" },
    },
    {
      contentType: ContentType.kContentFileQZTARNZoqDisk,
      cabora: { storeId: "1", encryKey: "" },
      name: "年度预算.xlsx",
      size: 5_200_000,
      fileId: "",
    },
    {
      contentType: ContentType.kContentEmergency,
      mainTitle: "暴雨预警",
      mainDesc: "今晚请提前离院",
      cardImageUrl: preview,
      cardImageRatio: 4,
      imageTextArea: { imageUrl: "", title: "", desc: "", type: 0, url: "" },
      verticalContentList: [],
      horizontalContentList: [],
      jumpList: [],
      cardAction: { type: 0, url: site },
    },
    {
      contentType: ContentType.kVoipMeetingTextCard,
      meetingId: "1",
      meetingTitle: "迁移专项例会",
      theme: "迁移专项例会",
      remark: "",
      isVideo: false,
      creator: "陈志远",
      creatorId: person,
      creatorAvatorUrl: "",
      meetingStatus: 0,
      meetingAppoingType: 0,
      meetingBeginTime: 1_790_000_000,
      meetingEndTime: 1_790_003_600,
      meetingMembers: [],
      meetingMvIdList: [],
      attach_list: [],
    },
    membersLine(change, ContentType.kAddRoomMember, people.slice(0, 2)),
    { contentType: ContentType.kChangeRoomName, controlContent: "陈志远修改群名为“五万条消息”" },
    { contentType: ContentType.kContentRoomTips, controlContent: "本群已恢复全员发言", inviteeCorps: [] },
  ];
  return [...talks, ...pictures, ...others];
}
