/*
 * Exercises favourites through the clients' commands: keeping, finding, reading by page,
 * forwarding and removing them. One organisation and Lin's client serve all tests, and the small
 * helpers below ask in her name, except `send`, which takes the client. Favourites are cleared
 * after each test, so that every test can count from zero, while the messages sent remain in the
 * conversation. Where commands cannot produce a state, such as an older time or unreadable
 * content, a test opens the organisation's file and writes to it directly.
 */
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { OutgoingContent } from "../../bridge/commands/message.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { CollectionType } from "../../common/codes/message.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const [LIN, CHEN] = ["20000001", "20000002"] as [UserId, UserId];
const id = "S:20000001_20000002" as ConversationId;
let lin: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
});

afterAll(() => organisation.close());

const saying = (content: string): OutgoingContent => ({ texts: [{ type: "text", content }] });

async function send(by: Client, content: OutgoingContent): Promise<MessageId> {
  return (await by.ask("message/sendMessage", { conversationId: id, ...content })).data.messageId;
}

/**
 * Returns the whole answer, so that a test can also check the code of a refusal.
 */
const keep = (...messageIds: MessageId[]) => lin.ask("conversation/collectMessages", { messageIds });
/**
 * Time 0 reads the newest page. Any other value continues after the page whose last favourite has
 * that time.
 */
const kept = async (time = 0) => (await lin.ask("conversation/fetchCollections", { time })).data.collections;
const found = async (keyWords: string, filter_type?: CollectionType[]) =>
  (await lin.ask("conversation/searchCollections", { keyWords, filter_type })).data.collections;
const remove = (collectionId: string) => lin.ask("conversation/removeCollectedMessage", { collectionId });

afterEach(async () => {
  // One reading returns a single page, so this repeats until nothing is left. It also means that a
  // favourite that cannot be removed would keep the loop running.
  for (let all = await kept(); all.length > 0; all = await kept()) {
    for (const { collectionsId } of all) await remove(collectionsId);
  }
});

test("a favourite stays when its message is deleted, can be sent, and is visible to its owner only", async () => {
  const messageId = await send(lin, saying("服务器密码改在周五"));
  await keep(messageId);
  // From here on the words exist only in the favourite, so finding them shows that it holds a
  // copy.
  await lin.ask("message/revokeMessage", { messageId });
  const [own] = await found("密码");
  expect(own).toMatchObject({ collectionType: 1, messages: [{ richMessage: [{ text: "服务器密码改在周五" }] }] });

  const chen = await organisation.signedIn("chenzhiyuan");
  const collectionId = own!.collectionsId;
  // The message has been revoked and could not be forwarded by its id alone; the collection id
  // leads to the kept copy.
  const passOn = { targetConversationId: id, messageId, collectionId };
  expect((await chen.ask("message/forwardMessage", passOn)).code).not.toBe(0);
  expect((await chen.ask("conversation/fetchCollections", { time: 0 })).data.collections).toEqual([]);
  // This answer is not checked. The forwarding by Lin that follows shows that her favourite is
  // still there.
  await chen.ask("conversation/removeCollectedMessage", { collectionId });
  const forwarded = await lin.ask("message/forwardMessage", passOn);
  expect(forwarded.data.messages).toMatchObject([{ richMessage: [{ text: "服务器密码改在周五" }], sender: LIN }]);

  await remove(collectionId);
  expect(await kept()).toEqual([]);
});

test("adding a favourite again moves it to the top, and two pages of one message are two favourites", async () => {
  const [first, second] = [await send(lin, saying("先")), await send(lin, saying("后"))];
  await keep(first);
  await keep(second);
  const store = openOrganisation(organisation.file);
  // Moves both favourites into the past, so that keeping the first one again gives it a clearly
  // newer time even when the test runs fast.
  store.commit((change) => change.run`UPDATE favourites SET time = time - 60`);
  store.close();
  await keep(first);
  // Still two entries: keeping a message again moves its favourite instead of adding another.
  expect((await kept()).map(({ messages }) => messages[0]!.messageId)).toEqual([first, second]);
  // The second "a" repeats a page that is already kept. Two pages and the two messages make the
  // four favourites expected below, although all pages name the same message.
  for (const page of ["a", "b", "a"]) {
    const webUrl = `https://${page}.example`;
    await lin.ask("conversation/collectMessages", { isWeb: true, title: page, webUrl, messageId: first });
  }
  expect(await kept()).toHaveLength(4);
});

test("the favourite of a page names the person who has sent its link", async () => {
  for (const [senderUserId, site] of [
    [CHEN, "a"],
    [undefined, "b"],
  ] as const) {
    const webUrl = `https://${site}.example`;
    await lin.ask("conversation/collectMessages", { isWeb: true, title: site, webUrl, senderUserId });
  }
  const senders = (await kept()).map(({ messages }) => messages[0]!.sender);
  // The newest comes first. The page kept without a sender names Lin, who kept it.
  expect(senders).toEqual([LIN, CHEN]);
});

test("several messages are kept as one record, voice messages separately; large ones load on demand", async () => {
  // The number makes each text unique, so that a search for one of them can only match what is
  // inside the record.
  const words = Array.from({ length: 120 }, (_, number) => `第 ${number} 句 Kernel`);
  const ids: MessageId[] = [];
  for (const word of words) ids.push(await send(lin, saying(word)));
  // The voice message is not sent here; the conversation has to contain one from the start.
  const [voice] = (
    await lin.ask("message/getConversationMessages", {
      conversationId: id,
      count: 500,
      firstMessageId: "0",
      isNew: false,
    })
  ).data.messages.filter(({ contentType }) => contentType === 9);
  const messageIds = [...ids, voice!.messageId];
  await lin.ask("conversation/collectMessages", { messageIds, isCombinMessage: true, combinMessageTitle: "林和陈" });

  const all = await kept();
  // The 121 messages become two favourites: the voice message by itself and a record of the other
  // 120.
  expect(all.map(({ collectionType }) => collectionType)).toEqual([
    CollectionType.kCollectionVoice,
    CollectionType.kCollectionChat,
  ]);
  const [message] = all[1]!.messages;
  // The title given is completed with 的聊天记录, and `count` tells the full number even though the
  // list does not carry the whole record.
  expect(message).toMatchObject({ sender: LIN, forwardMessage: { title: "林和陈的聊天记录", count: 120 } });
  const { messageId } = message!;
  // `leftOut` names the favourite from which the rest can be loaded. The empty object keeps the
  // destructuring from throwing when it is absent; the request below would then go without a
  // collection id.
  const { collectionId } = ("forwardMessage" in message! && message.forwardMessage.leftOut) || {};
  const whole = await lin.ask("message/getMessages", { messageIds: [messageId], collectionId });
  expect(whole.data.messages).toMatchObject([{ forwardMessage: { messages: { length: 120 } } }]);
  // Words that are only inside the record are found too, in upper or lower case.
  expect((await found("第 119 句 kernel")).map(({ collectionsId }) => collectionsId)).toEqual([all[1]!.collectionsId]);
});

test("favourites are read page by page without gaps, and searches can be limited to some kinds", async () => {
  const said: MessageId[] = [];
  // With the file sent next, these 44 messages make 45 favourites.
  while (said.length < 44) said.push(await send(lin, saying("方案的说明")));
  const file = await send(lin, { file: { name: "方案.docx", size: 10, fileId: "plan" } });
  const store = openOrganisation(organisation.file);
  await keep(file, ...said);
  // The integer division gives three successive favourites the same time. The next page is asked
  // for by time alone, so a page that ended between equal times would lose the others. This is why
  // the pages below hold 21, seven whole groups of three.
  store.commit((change) => change.run`UPDATE favourites SET time = 1000 + (id - (SELECT min(id) FROM favourites)) / 3`);
  store.close();

  const pages = [await kept()];
  // Each page starts from the time of the last favourite read, and the first empty page ends the
  // loop. That page is the 0 in the lengths below.
  while (pages.at(-1)!.length > 0) pages.push(await kept(pages.at(-1)!.at(-1)!.collectionTime));
  expect(pages.map(({ length }) => length)).toEqual([21, 21, 3, 0]);
  // The lengths add up to 45, and 45 different ids show that none was read twice.
  expect(new Set(pages.flat().map(({ collectionsId }) => collectionsId)).size).toBe(45);
  // A search is not cut into pages of 21: all 45 come at once, the file being found by its name.
  expect(await found("方案")).toHaveLength(45);
  expect(await found("方案", [CollectionType.kCollectionFile])).toMatchObject([{ messages: [{ name: "方案.docx" }] }]);
});

test("only existing messages that the person can see can be kept", async () => {
  const chen = await organisation.signedIn("chenzhiyuan");
  const zhou = "20000003" as UserId;
  const { data } = await chen.ask("conversation/createConversation", { userIds: [CHEN, zhou], conversationName: "" });
  // Lin is not a member of this conversation, so she must not be able to keep its message by
  // knowing the id.
  const sent = await chen.ask("message/sendMessage", { conversationId: data.conversationId, ...saying("与林无关") });
  // The path leads to no file, so there is nothing to send.
  const failed = await send(lin, { file: { name: "没有.txt", size: 5, path: "/nowhere/没有.txt" } });
  const { conversations } = (await lin.ask("conversation/getConversations", { filterType: "outerActive" })).data;
  const outside = await lin.ask("message/getConversationMessages", {
    conversationId: conversations[0]!.conversationId,
    count: 1,
    firstMessageId: "0",
    isNew: false,
  });
  const refused = [sent.data.messageId, failed, outside.data.messages[0]!.messageId];
  for (const messageId of refused) expect((await keep(messageId)).code).not.toBe(0);
  // A refusal must not leave a favourite behind either.
  expect(await kept()).toEqual([]);
});

test("favourites with unreadable content can still be listed and removed", async () => {
  await keep(await send(lin, saying("ganz")));
  const store = openOrganisation(organisation.file);
  // Four kinds of damage: broken JSON, an object in place of the list, a name that is no text and
  // a sender that is no text.
  for (const messages of ["{", '{"a":1}', '[{"contentType":3,"name":{}}]', '[{"contentType":0,"sender":[]}]']) {
    store.commit(
      (change) => change.run`
        INSERT INTO favourites (owner, type, conversation_name, messages, words) VALUES (${LIN}, 1, '', ${messages}, '')`,
    );
  }
  store.close();
  const all = await kept();
  // Each damaged favourite appears as one message of type 998 instead of failing the whole list,
  // and the ordinary one is still read as type 0. Removing them is left to `afterEach`, which ends
  // only when the list is empty.
  expect(all.flatMap(({ messages }) => messages.map(({ contentType }) => contentType))).toEqual([
    998, 998, 998, 998, 0,
  ]);
});
