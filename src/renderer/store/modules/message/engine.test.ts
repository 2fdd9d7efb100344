/*
 * Runs the message store against an engine made for tests instead of canned answers, and checks
 * that its conversation lists equal those the engine gives for the matching filters. Requests of
 * the page go through the mocked bridge to Lin's client, while Chen's client acts as a colleague.
 * `follow` hands the engine's pushes to the store. The cases of the table build on one another:
 * the first creates the group that the later ones use, so they have to run in order.
 */
import { createPinia, setActivePinia } from "pinia";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { TemplateConversation } from "../../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { type Client, createOrganisation } from "../../../../engine/testing/client.ts";
import { conversationSortFun } from "../../../lib/conversation/order.ts";
import { createTemplateConversation } from "../../../lib/templateConversation.ts";
import { type ListName, listNames } from "./state.ts";

/** The client whose page this is. Other clients act from outside. */
const page = vi.hoisted(() => ({ client: undefined as Client | undefined }));

vi.mock("../../../../bridge/ipcBridge.ts");
// `page.client` is read at each call, not now, so it may still be undefined here and be set in
// `beforeAll`.
vi.mocked(request).mockImplementation((command, args) => page.client!.ask(command, args));

/**
 * Imported dynamically so that the store's modules load after `request` has got its
 * implementation; a static import would be evaluated before it.
 */
const { useMessage } = await import("../Message.ts");
const organisation = createOrganisation();
const [LIN, CHEN, ZHOU] = ["20000001", "20000002", "20000003"] as UserId[] as [UserId, UserId, UserId];
let chen: Client;
let group: ConversationId;

beforeAll(async () => {
  setActivePinia(createPinia());
  [page.client, chen] = await Promise.all([organisation.client("lin"), organisation.client("chen")]);
  await page.client.signIn("linxiaoyu");
  await chen.signIn("chenzhiyuan");
  // The tests ask for the whole lists only this once. Later differences have to come from pushes
  // and from the store's own actions.
  await useMessage().getConversations();
});

afterAll(() => organisation.close());

/**
 * How many pushes the page has had already. `heard` on the client returns them from the beginning,
 * so with 3 passed on and 5 heard, `follow` hands over the last two.
 */
let heard = 0;

/** Passes the engine's new pushes to the page. */
async function follow() {
  await page.client!.news();
  const pushes = page.client!.heard("conversation/update");
  for (const eventData of pushes.slice(heard)) {
    useMessage().handlePush({ eventName: "conversation/update", eventData });
  }
  heard = pushes.length;
}

/**
 * The engine's filter for each list of the store. The keys must cover the names in `listNames`, as
 * every one of them is compared.
 */
const FILTERS = { conversations: "allActive", outerconvs: "outerActive", hiddenAppConvs: "hiddenApp" } as const;

async function readFromEngine(name: ListName) {
  const { data } = await page.client!.ask("conversation/getConversations", { filterType: FILTERS[name] });
  return data.conversations.map(createTemplateConversation).sort(conversationSortFun);
}

/**
 * Rows are compared by id, without regard to order and without `chanaged`. The order is checked
 * separately by `modifyTime`, so two conversations with the same time may stand either way round.
 */
const rowsOf = (entries: readonly TemplateConversation[]) =>
  new Map(entries.map(({ conversationId, chanaged, ...fields }) => [conversationId, fields]));

const say = () => chen.ask("message/sendMessage", { conversationId: group, texts: [{ type: "text", content: "好" }] });

// The last column holds fields that the group's row in `conversations` must have after the step;
// undefined means that the group must be missing from that list.
test.each<[string, () => Promise<unknown>, Partial<TemplateConversation> | undefined]>([
  [
    "a colleague makes a group",
    async () => {
      const made = { userIds: [LIN, ZHOU], conversationName: "割接" };
      group = (await chen.ask("conversation/createConversation", made)).data.conversationId;
    },
    { unreadCount: 0, isStickied: false },
  ],
  ["somebody writes", say, { unreadCount: 1 }],
  ["pinning", () => useMessage().setTopConversation({ conversationId: group, isTop: true }), { isStickied: true }],
  ["muting", () => useMessage().blockConversation({ conversationId: group, isBlocked: true }), { isBlocked: true }],
  ["taking out of the list", () => useMessage().removeConversation(group), undefined],
  ["the next message brings it back", say, { isBlocked: true }],
  ["leaving", () => useMessage().exitGroupConversation(group), { isBlocked: true }],
  ["a group of one's own", () => useMessage().createConversation({ userIds: [CHEN, ZHOU] }), {}],
])("%s: the lists are the same as in the engine", async (_, act, row) => {
  await act();
  await follow();
  const store = useMessage();
  for (const name of listNames) {
    const expected = await readFromEngine(name);
    expect(rowsOf(store[name])).toEqual(rowsOf(expected));
    expect(store[name].map(({ modifyTime }) => modifyTime)).toEqual(expected.map(({ modifyTime }) => modifyTime));
  }
  const shown = store.conversations.find(({ conversationId }) => conversationId === group);
  // The empty object of the last case counts as a row as well: it asks for no particular field,
  // but the group must still be listed.
  if (row) expect(shown).toMatchObject(row);
  else expect(shown).toBeUndefined();
});

test("a new group is open at once, with its members", async () => {
  const store = useMessage();
  const made = await store.createConversation({ userIds: [CHEN, ZHOU], conversationName: "新群" });
  expect(store.currentConversation).toEqual(made);
  const { mem, covid } = await store.getCurrConvUsers();
  // Three members: the two who were invited and Lin, who made the group.
  expect([covid, mem.length]).toEqual([made?.conversationId, 3]);
});
