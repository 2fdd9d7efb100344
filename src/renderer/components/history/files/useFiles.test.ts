/*
 * Runs the paged file list against a simulated engine whose files, delays and failures each test
 * controls. `stored` is what the engine holds, `owed` keeps back answers and `isSilent` makes
 * requests fail. `list` starts the composable with a page length of three, and the tests then
 * change `stored`, send pushes or swap the question. What is listed is compared with `stored`,
 * because the engine's order is the rule.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { effectScope, nextTick, shallowRef } from "vue";
import { engineAnswers } from "../../../../bridge/testing/engineAnswers.ts";
import { enginePushes } from "../../../../bridge/testing/enginePushes.ts";
import { ContentType, MessageSource } from "../../../../common/codes/message.ts";
import { userPool } from "../../../lib/userPool.ts";
import { type Question, useFiles } from "./useFiles.ts";

vi.mock("../../../../bridge/ipcBridge.ts");

/** The files that the engine has, in its order, and the requests that are not answered yet. */
let stored: string[];
/**
 * While undefined, pages are answered at once. Once a test sets an array, each page request waits
 * until its entry there is called.
 */
let owed: (() => void)[] | undefined;
let isSilent = false;

/**
 * The first three characters of an id name its conversation: "R:1-8" belongs to "R:1".
 */
const record = (messageId: string) => ({
  messageId,
  conversationId: messageId.slice(0, 3),
  contentType: ContentType.FILE,
  fileId: messageId,
  sender: "1",
  sendTime: 1,
  name: messageId,
  netStatus: 0,
});

beforeEach(() => {
  setActivePinia(createPinia());
  [owed, isSilent] = [undefined, false];
  vi.spyOn(userPool, "getsByUserIdArr").mockResolvedValue({});
  engineAnswers({
    "message/getMessages": ({ messageIds }) => ({ data: { messages: messageIds.map((id) => record(String(id))) } }),
    async "message/getConversationFilesByMatchConditions"({ conversationId, pageIndex, pageCount }) {
      // `stored` is read only after the wait, so a held answer shows the files as they are when it
      // is released.
      if (owed) await new Promise<void>((answer) => owed?.push(answer));
      if (isSilent) return { code: 1 };
      const files = stored.filter((id) => id.startsWith(conversationId));
      // Pages count from 1: page 2 of length 3 is the slice from 3 to 6.
      return { data: { files: files.slice((pageIndex - 1) * pageCount, pageIndex * pageCount).map(record) } };
    },
  });
});

const chat = (conversationId: string) => ({ conversationId, fileType: "file", direction: 1 }) as Question;
/**
 * Newest first: a count of 3 gives the endings 3, 2, 1.
 */
const numbered = (chat: string, count: number) => Array.from({ length: count }, (_, at) => `${chat}-${count - at}`);

function list(first: string) {
  const question = shallowRef<Question | undefined>(chat(first));
  // The composable registers clean-up with its scope, so it needs one, which is stopped when the
  // test ends.
  const scope = effectScope();
  onTestFinished(() => scope.stop());
  const files = scope.run(() => useFiles(() => question.value, 3, MessageSource.historyFile))!;
  return { ...files, question, ids: () => files.files.value.map(({ messageId }) => messageId) };
}

test("files are loaded page by page without gaps or duplicates, also when some come and go meanwhile", async () => {
  stored = numbered("R:1", 7);
  const { ids, more, hasAll } = list("R:1");
  await vi.waitFor(() => expect(ids()).toEqual(stored.slice(0, 3)));
  stored = ["R:1-8", ...stored];
  // The new file has shifted the pages, so page 2 brings 5, 4, 3 although 5 is already listed. It
  // must not appear twice.
  await more(); // the push has not arrived yet
  enginePushes("message/receiveEnd", { messages: [record("R:1-8")] });
  await vi.waitFor(() => expect(ids()).toEqual(stored.slice(0, 6)));
  stored = stored.filter((id) => id !== "R:1-5");
  enginePushes("message/didRevoked", { messages: [record("R:1-5")] });
  await vi.waitFor(() => expect(ids()).toEqual(stored.slice(0, 6)));
  // Only an empty page sets `hasAll` here, so one more request follows the last file.
  while (!hasAll.value) await more();
  expect(ids()).toEqual(stored);
});

test("after a short look elsewhere the same files are listed, with new ones", async () => {
  stored = numbered("R:1", 9);
  const { ids, more, question } = list("R:1");
  await vi.waitFor(() => expect(ids()).toHaveLength(3));
  await more();
  question.value = undefined;
  // Lets the watcher see the missing question. Without this tick both changes would merge into
  // none.
  await nextTick();
  stored = ["R:1-10", ...stored];
  question.value = chat("R:1");
  // The last listed file, 4, is now seventh, so the list grows from two pages to three.
  await vi.waitFor(() => expect(ids()).toEqual(stored.slice(0, 9))); // whole pages
});

test("a file that is recalled while its page loads is not listed", async () => {
  stored = numbered("R:1", 2);
  owed = [];
  const { ids } = list("R:1");
  await vi.waitFor(() => expect(owed).toHaveLength(1));
  const [first] = owed;
  enginePushes("message/didRevoked", { messages: [record("R:1-1")] });
  first!();
  // The recall came during the first read, so a second one follows even though the first answer
  // still lists the file.
  await vi.waitFor(() => expect(owed).toHaveLength(2));
  expect(ids()).toEqual(stored);
  stored = ["R:1-2"];
  owed[1]!();
  await vi.waitFor(() => expect(ids()).toEqual(["R:1-2"]));
});

test("late answers for another conversation are dropped", async () => {
  stored = [...numbered("R:1", 3), ...numbered("R:2", 3)];
  owed = [];
  const { ids, question } = list("R:1");
  for (const id of ["R:2", "R:1", "R:2"]) {
    question.value = chat(id);
    await nextTick();
  }
  // One request for the first question and one for each of the three changes.
  await vi.waitFor(() => expect(owed).toHaveLength(4));
  for (const answer of owed.toReversed()) {
    answer();
    // Gives the released answer time to pass through its promises before the list is checked.
    await new Promise((done) => setTimeout(done));
    expect(ids()).toEqual(numbered("R:2", 3));
  }
});

test("after a failure the listed files stay, and loading can be repeated", async () => {
  stored = numbered("R:1", 5);
  const { ids, more, renew, state, question } = list("R:1");
  await vi.waitFor(() => expect(state.value).toBe("read"));
  isSilent = true;
  await more();
  expect([state.value, ids().length]).toEqual(["failed", 3]);
  isSilent = false;
  await renew();
  // The failed attempt did not advance the page number, so this reads page 2 and leaves no gap.
  await more();
  expect([state.value, ids()]).toEqual(["read", stored]);

  isSilent = true;
  // Another question for the same conversation: the old files stay only until its answer arrives,
  // and a failure then clears them.
  question.value = { ...chat("R:1"), keywords: ["a"] };
  await vi.waitFor(() => expect(state.value).toBe("failed"));
  expect(ids()).toEqual([]); // the late answers do not belong to the present list
});
