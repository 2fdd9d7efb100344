import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { createPinia, setActivePinia } from "pinia";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { ForwardedMessage } from "../../bridge/message.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { ContentType } from "../../common/codes/message.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { roomOf } from "../../engine/conversation/rooms.ts";
import { openOrganisation } from "../../engine/data/organisation.ts";
import { post } from "../../engine/message/posting.ts";
import { contentWritten } from "../../engine/message/written.ts";
import { type Client, createOrganisation } from "../../engine/testing/client.ts";
import { type AppContext, appHelper } from "../lib/appHelper.ts";
import { getMessagesByIds } from "../lib/messageAccess/messages.ts";
import { chooseChats } from "./chatChoice.ts";
import { forwardFile, forwardMessages, sendLogs } from "./forwarding.ts";
import { useMessage } from "./modules/Message.ts";
import { useUser } from "./modules/User.ts";

const page = vi.hoisted(() => ({
  client: undefined as Client | undefined,
  /** The engine has handled the command, but its answer is lost. */
  losesAnswer: (_command: string): boolean => false,
  /** The command does not reach the engine. */
  fails: (_command: string): boolean => false,
}));
vi.mock("../../bridge/ipcBridge.ts");
vi.mock("../../bridge/pageHelpers.ts");
vi.mocked(request).mockImplementation(async (command, args) => {
  if (page.fails(command)) return { code: UNREACHABLE, data: {} };
  const answer = await page.client!.ask(command, args);
  return page.losesAnswer(command) ? { code: -1, data: {} } : answer;
});
vi.mock("./chatChoice.ts");
vi.mock("../lib/typingAhead.ts", () => ({ leadToField: (open: () => unknown) => open() }));
const kept = vi.hoisted(() => new Map<string, string | undefined>());
vi.mock("../lib/keptTexts.ts", () => ({
  keptTexts: {
    get: (key: string) => kept.get(key),
    set: async (key: string, text?: string) => void kept.set(key, text),
  },
}));

const organisation = createOrganisation();
const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as [UserId, UserId, UserId];
const show = vi.fn();
const toast = vi.fn();
let lin: Client;
let source: ConversationId;
let inside: ConversationRecord;
let outside: ConversationRecord;

beforeAll(async () => {
  appHelper.init({ $toast: toast, $dialog: { show } } as unknown as AppContext);
  lin = await organisation.signedIn("linxiaoyu");
  page.client = lin;
  const create = async (userIds: UserId[]) =>
    (await lin.ask("conversation/createConversation", { userIds, conversationName: "" })).data.conversationId;
  source = await create([CHEN, LIN]);
  const target = await create([CHEN, ZHOU, LIN]);
  const asked = { filterType: "ids", conversationIds: [target] } as const;
  [inside] = (await lin.ask("conversation/getConversations", { ...asked, conversationIds: [target] })).data
    .conversations as [ConversationRecord];
  const named = { name: "年报", isDefaultName: false };
  outside = { ...inside, ...named, conversationId: "E:1" as ConversationId, externalType: "outerConv" };
}, 60_000);

afterAll(() => organisation.close());

beforeEach(() => {
  setActivePinia(createPinia());
  useUser().setCurrUserInfo({ userId: LIN } as UserRecord);
  page.losesAnswer = () => false;
  page.fails = () => false;
  show.mockReset().mockResolvedValue({ index: 0 });
});

/** Without the answers of colleagues, which come at any time. */
async function messagesIn({ conversationId }: ConversationRecord): Promise<PageMessage[]> {
  const asked = { conversationId, firstMessageId: "0", isNew: false } as const;
  const { messages } = (await lin.ask("message/getConversationMessages", asked)).data;
  return messages.reverse().filter(({ contentType, sender }) => contentType < 1000 && sender === LIN);
}

/** What has been sent since the last call. */
async function arrived(chat = inside): Promise<PageMessage[]> {
  const messages = await messagesIn(chat);
  await lin.ask("message/deleteConversationMessages", { conversationId: chat.conversationId });
  return messages;
}

async function say(text: string): Promise<PageMessage> {
  const texts = [{ type: "text" as const, content: text }];
  const { messageId } = (await lin.ask("message/sendMessage", { conversationId: source, texts })).data;
  return (await lin.ask("message/getMessages", { messageIds: [messageId] })).data.messages[0]!;
}

test("forwarded articles keep their place, and a file too large for outsiders reaches all others", async () => {
  const [first, last] = [await say("先看这个"), await say("再看这个")];
  const article = {
    ...first,
    contentType: ContentType.APPNEWS,
    articles: [{ title: "新规", content: "", url: "https://a.example/1", previewImageUrl: "", uniqid: "" }],
  } as PageMessage;
  const file = { ...last, contentType: ContentType.FILE, size: 150 * 1024 * 1024 } as PageMessage;
  vi.mocked(chooseChats).mockResolvedValue([outside, inside]);

  expect(await forwardMessages([first, article, file], "oneByOne")).toBe(false);
  expect(await arrived()).toMatchObject([
    { richMessage: [{ text: "先看这个" }] },
    { contentType: ContentType.LINK, title: "新规", description: "https://a.example" },
    { richMessage: [{ text: "再看这个" }] },
  ]);
  expect(show).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining("年报: 外部沟通时，最大支持100M的文件") }),
  );
});

test("a meeting's file is sent once, also if the answer was lost and sending was repeated", async () => {
  const file_path = join(organisation.folder, "议程.txt");
  writeFileSync(file_path, "第一项");
  const uploaded = await lin.ask("meeting/uploadAttachFile", { file_path, file_name: "议程.txt", file_size: 9 });
  vi.mocked(chooseChats).mockResolvedValue([inside]);
  let answers = 0;
  page.losesAnswer = (command) => command === "message/sendMessage" && ++answers === 1;
  show.mockResolvedValueOnce({ index: 1 });
  expect(await forwardFile({ fileId: uploaded.data.tarnfile!.file_id, name: "议程.txt", size: 9 })).toBe(true);
  expect(await arrived()).toMatchObject([{ contentType: ContentType.FILE, name: "议程.txt" }]);
});

test("logs go to the open chat first and to the others from the last to the first, and a failure is told", async () => {
  const path = join(organisation.folder, "LOG.zip");
  writeFileSync(path, "log");
  vi.mocked(ipcInvoke)
    .mockResolvedValueOnce([{ size: 3 }])
    .mockResolvedValueOnce([{ size: 3 }]);
  const [first, open, last] = [source, inside.conversationId, "FILEASSIST" as ConversationId];
  const items = [first, open, last].map((conversationId) => ({ conversationId }));
  useMessage().SELECT_CONVERSATION(open);
  expect(await sendLogs(items, path)).toBe(true);
  const { calls } = (await lin.ask("debug/listCalls", { command: "message/sendMessage" })).data;
  const file = { name: "LOG.zip", size: 3 };
  expect(calls.slice(-3)).toMatchObject(
    [open, last, first].map((conversationId) => ({ args: { conversationId, file } })),
  );
  expect(toast).toHaveBeenLastCalledWith({ tips: "已发送" });
  // The engine answers before the file has arrived.
  await expect.poll(() => messagesIn(inside)).toMatchObject([{ ...file, sendStatus: "sendOk" }]);
  await arrived();

  toast.mockClear();
  page.fails = (command) => command === "message/sendMessage";
  expect(await sendLogs(items, path)).toBe(false);
  expect(show).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining("文件传输助手: 网络不可用") }),
  );
  expect(toast).not.toHaveBeenCalled();
});

test("lists contain the first messages of a large record, but restrictions are checked in all of it", async () => {
  const store = openOrganisation(organisation.file);
  const id = store.commit((change) => {
    const line = contentWritten(change, "旧的", []);
    const file = { ...contentWritten(change, "!file 录像.zip 9", []), size: 150 * 1024 * 1024 };
    const messages = Array.from({ length: 3000 }, (_, at): ForwardedMessage => {
      const { contentType: type, ...content } = at === 2999 ? file : line;
      return {
        time: at + 1,
        sender: CHEN,
        uin: CHEN,
        saasUin: "",
        from: "陈志远",
        name: "陈志远",
        corpanyId: "",
        corpanyName: "",
        conversationId: source,
        avatarUrl: "",
        showConvNickName: false,
        netStatus: 0,
        type,
        ...content,
      };
    });
    const forwardMessage = { title: "会议记录", count: 3000, isShareHistory: false, messages };
    const content = { contentType: ContentType.FORWARD, forwardMessage } as const;
    return post(change, { room: roomOf(source, LIN), sender: CHEN, content, session: undefined });
  });
  store.close();

  const [listed] = await getMessagesByIds([id]);
  expect(listed!.forwardMessage!.messages.length).toBeLessThan(100);
  vi.mocked(chooseChats).mockResolvedValue([outside]);
  expect(await forwardMessages([listed!], "oneByOne")).toBe(false);
  expect(show).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining("外部沟通时，最大支持100M的文件") }),
  );
  vi.mocked(chooseChats).mockResolvedValue([inside]);
  expect(await forwardMessages([listed!], "oneByOne")).toBe(true);
  expect((await arrived())[0]!.forwardMessage!.messages).toHaveLength(3000);
});

test.each(["oneByOne", "asOne"] as const)("repeating after a lost answer sends nothing twice: %s", async (how) => {
  const messages = [await say("一"), await say("二")];
  vi.mocked(chooseChats).mockResolvedValue([inside]);
  let losses = 0;
  page.losesAnswer = (command) => command === "message/forwardMessage" && ++losses === 1;
  show.mockResolvedValue({ index: 1 });
  expect(await forwardMessages(messages, how)).toBe(true);
  expect(await arrived()).toHaveLength(how === "asOne" ? 1 : 2);
  expect(show).toHaveBeenCalledOnce();
});

test("messages that cannot be forwarded are named before chats are chosen, and left out by consent", async () => {
  const text = await say("一");
  const voice = { ...text, contentType: ContentType.VOICE } as PageMessage;
  vi.mocked(chooseChats).mockReset().mockResolvedValue([inside]);
  expect(await forwardMessages([voice, text], "asOne")).toBe(false);
  expect(await forwardMessages([voice], "oneByOne")).toBe(true);
  expect(chooseChats).not.toHaveBeenCalled();
  show.mockResolvedValue({ index: 1 });
  expect(await forwardMessages([voice, text], "asOne")).toBe(true);
  expect(await arrived()).toMatchObject([{ forwardMessage: { count: 1 } }]);
});

test("of nine chats, one that refuses the messages is named and the others get them once", async () => {
  const called = async (filterType: "allActive" | "outerActive", wanted: string) => {
    const { conversations } = (await lin.ask("conversation/getConversations", { filterType })).data;
    return conversations.find(({ name }) => name === wanted)!;
  };
  const dismissed = await called("allActive", "春季团建");
  const realOutside = await called("outerActive", "年报视觉设计");
  expect(realOutside.externalType).toBe("outerConv");
  const made = Array.from({ length: 7 }, (_, at) =>
    lin.ask("conversation/createConversation", { userIds: [CHEN, ZHOU, LIN], conversationName: `第 ${at} 个` }),
  );
  const ids = (await Promise.all(made)).map(({ data }) => data.conversationId);
  expect(new Set(ids).size).toBe(7);
  const found = await lin.ask("conversation/getConversations", { filterType: "ids", conversationIds: ids });
  const others = [realOutside, ...found.data.conversations];
  for (const chat of others) await arrived(chat);
  vi.mocked(chooseChats).mockResolvedValue([others[0]!, dismissed, ...others.slice(1)]);

  const messages = [await say("一"), await say("二")];
  expect(await forwardMessages(messages, "oneByOne")).toBe(false);
  for (const chat of others) {
    expect(await arrived(chat)).toMatchObject([{ richMessage: [{ text: "一" }] }, { richMessage: [{ text: "二" }] }]);
  }
  expect(show).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({
      message: expect.stringMatching(/^以下聊天未收到转发的消息\n春季团建: .+$/),
      buttons: ["我知道了"], // trying again would not help
    }),
  );
});

test("messages that were recalled meanwhile do not block the others, and are reported", async () => {
  const articles = [{ title: "新规", content: "", url: "https://a.example/1", previewImageUrl: "", uniqid: "" }];
  const article = { ...(await say("新规")), contentType: ContentType.APPNEWS, articles } as PageMessage;
  const messages = [await say("一"), await say("二"), article, await say("三")];
  vi.mocked(chooseChats).mockImplementation(async () => {
    for (const { messageId } of messages.slice(1, 3)) await lin.ask("message/revokeMessage", { messageId });
    return [inside];
  });
  expect(await forwardMessages(messages, "oneByOne")).toBe(false);
  expect(await arrived()).toMatchObject([{ richMessage: [{ text: "一" }] }, { richMessage: [{ text: "三" }] }]);
  const message = expect.stringContaining(": 4条中有2条未收到：消息不存在\n此消息已被撤回");
  expect(show).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message, buttons: ["我知道了"] }));
});

test("after a temporary failure the later messages wait for the next try, so that their order is kept", async () => {
  const messages = [await say("一"), await say("二"), await say("三")];
  vi.mocked(chooseChats).mockResolvedValue([inside]);
  let count = 0;
  page.fails = (command) => command === "message/forwardMessage" && ++count === 2;
  show.mockResolvedValueOnce({ index: 1 });
  expect(await forwardMessages(messages, "oneByOne")).toBe(true);
  expect(await arrived()).toMatchObject(["一", "二", "三"].map((text) => ({ richMessage: [{ text }] })));
  const message = expect.stringContaining(": 3条中有2条未收到：");
  expect(show).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message, buttons: ["取消", "重试"] }));
});

test("after a kill during forwarding to several chats, repeating it sends nothing twice", async () => {
  const second = (
    await lin.ask("conversation/createConversation", { userIds: [CHEN, ZHOU, LIN], conversationName: "二" })
  ).data.conversationId;
  const chats = [inside, { ...inside, conversationId: second }];
  vi.mocked(chooseChats).mockResolvedValue(chats);
  const messages = [await say("一"), await say("二")];
  for (const chat of chats) await arrived(chat);
  let count = 0;
  const cutOff = Promise.withResolvers<void>();
  vi.mocked(request).mockImplementation(async (command, args) => {
    // The third message has arrived, but the page gets no answer any more.
    const answer = await lin.ask(command, args);
    if (command !== "message/forwardMessage" || ++count < 3) return answer;
    cutOff.resolve();
    return new Promise(() => {});
  });
  forwardMessages(messages, "oneByOne");
  await cutOff.promise;

  vi.mocked(request).mockImplementation((command, args) => lin.ask(command, args));
  expect(await forwardMessages(messages, "oneByOne")).toBe(true);
  for (const chat of chats) expect(await arrived(chat)).toHaveLength(2);
  // Forwarding them again on purpose is possible.
  expect(await forwardMessages(messages, "oneByOne")).toBe(true);
  for (const chat of chats) expect(await arrived(chat)).toHaveLength(2);
});
