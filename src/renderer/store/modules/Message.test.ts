/*
 * Fills the stores and the caches beside them with one person's data, clears them through the
 * message store, and checks that none of it is left. The word Ann serves as the marker: it is put
 * into each place first, and searched for in the same places before and after the clearing.
 */
import { createPinia, setActivePinia } from "pinia";
import { expect, test, vi } from "vitest";
import type { ConversationRecord, TemplateConversation } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { ExternalApplyRecord, UserRecord } from "../../../bridge/people.ts";
import type { WorkbenchApp } from "../../../bridge/workbench.ts";
import { withoutShareCode, withShareCode } from "../../lib/content/secrets.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { fileCache } from "../../lib/fileCache.ts";
import { message_cache } from "../../lib/messageAccess/messageCache.ts";
import { userPool } from "../../lib/userPool.ts";
import { useCabora } from "./Cabora.ts";
import { useContact } from "./Contact.ts";
import { useMessage } from "./Message.ts";
import { useUser } from "./User.ts";
import { useWorkbench } from "./Workbench.ts";

vi.mock("../../../bridge/ipcBridge.ts");

test("a window that outlasts the session keeps nothing of its person", () => {
  const pinia = createPinia();
  setActivePinia(pinia);
  const ann = { userId: "7" as UserId, name: "Ann", avatarUrl: "Ann" } as UserRecord;
  useUser().setCurrUserInfo(ann);
  useContact().SET_APPLY_USERS([{ userId: ann.userId, user: ann } as ExternalApplyRecord]);
  useWorkbench().SET_CORPAPPINFOMAP({ corpAppInfo: { appId: 5, name: "Ann", menu: [] } as unknown as WorkbenchApp });
  useWorkbench().UPDATE_ICON_MAP({ iconUrl: "Ann", iconRealUrl: "Ann" });
  useCabora().SET_CUSTOM_NAME({ caboraName: "Ann" });
  useMessage().conversations = [{ conversationId: "Ann" } as unknown as TemplateConversation];
  conversation_cache.setConv({ conversationId: "Ann" } as unknown as ConversationRecord);
  message_cache.setMessage({ conversationId: "Ann", messageId: "1" } as unknown as PageMessage);
  // This stays in the test's hands after the clearing; only its share code has to be gone by then.
  const link = withoutShareCode({ url: "https://docs.example/1?scode=Ann" });
  userPool.set(ann);
  fileCache.setAvatar("Ann", "/ann.png");

  // One answer for each store and cache. A cache that returns undefined counts as cleared, because
  // the pattern is then tested against the text "undefined".
  const kept = () =>
    [
      ...Object.values(pinia.state.value),
      conversation_cache.getAllConversations(),
      message_cache.getAllcurrentMessages(),
      withShareCode(link),
      userPool.getCachedByUserId(ann.userId),
      fileCache.getAvatar("Ann"),
    ].map((state) => /\bann\b/i.test(JSON.stringify(state)));
  // Proves that each place was filled, so that the last check cannot pass on something that was
  // empty from the start. A store that is newly used here must be given the marker too, or this
  // fails.
  expect(kept()).not.toContain(false);
  useMessage().clearCurrUserAllStoreCache();
  expect(kept()).not.toContain(true);
});
