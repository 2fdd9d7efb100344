/**
 * The page for choices.test.ts: a search field with a list of conversations, and a list of notes of different heights.
 */
import { createPinia } from "pinia";
import { createApp, h, ref, shallowRef } from "vue";
import type { ConversationRecord } from "../src/bridge/conversation.ts";
import type { ConversationId } from "../src/bridge/ids.ts";
import { installPageHelpers } from "../src/bridge/pageHelpers.ts";
import ChoiceList from "../src/renderer/components/choiceList/ChoiceList.vue";
import PickerList from "../src/renderer/components/conversationPicker/PickerList.vue";
import { conversation_cache } from "../src/renderer/lib/conversationCache.ts";
import type { ConversationEntry } from "../src/renderer/store/modules/message/state.ts";
import "../src/renderer/styles/tokens.css";
import "../src/renderer/styles/base.css";

const nothing = () => {};
const silent = () => new Promise<never>(nothing);
installPageHelpers({ send: nothing, invoke: silent, invokeSync: nothing, on: nothing, once: nothing, off: nothing });

const entries = shallowRef<ConversationEntry[]>([]);
const picked = ref<{ conversationId: ConversationId }[]>([]);
const page = {
  told: [] as string[],
  /** Adds groups. The last one is the first in the list. */
  addGroups(...names: string[]) {
    const groups = names.map((name) => ({ conversationId: `R:${name}` as ConversationId, name, memberList: [] }));
    for (const group of groups) conversation_cache.setConv(group as unknown as ConversationRecord);
    entries.value = [...(groups as unknown as ConversationEntry[]), ...entries.value];
  },
};
declare global {
  var choicePage: typeof page;
}
globalThis.choicePage = page;

function toggle({ conversationId }: ConversationEntry) {
  const others = picked.value.filter((target) => target.conversationId !== conversationId);
  picked.value = others.length < picked.value.length ? others : [...others, { conversationId }];
}

const picker = ref<InstanceType<typeof PickerList>>();
const notes = Array.from({ length: 1000 }, (_, at) => ({ id: `note-${at}`, height: 20 + (at % 5) * 30 }));
const box = { display: "flex", flexDirection: "column", width: "260px", height: "300px" } as const;

createApp(() => [
  h("input", {
    "aria-label": "search",
    onKeydown({ key }: KeyboardEvent) {
      if (key === "ArrowUp") picker.value?.onChatListPickerUp();
      if (key === "ArrowDown") picker.value?.onChatListPickerDown();
      if (key === "Enter") picker.value?.onChatListPickerEnter();
    },
  }),
  h("div", { style: box }, [
    h(PickerList, {
      ref: picker,
      levels: [entries.value],
      picked: picked.value,
      onPick: toggle,
      onSubmit: () => page.told.push("submit"),
    }),
  ]),
  h("div", { style: box }, [
    h(
      ChoiceList<(typeof notes)[number], string>,
      {
        "aria-label": "notes",
        items: notes,
        idOf: ({ id }) => id,
        onChoose: ({ id }) => page.told.push(id),
        onMenu: ({ id }, at) => page.told.push(`menu ${id} ${at ? "below" : "here"}`),
      },
      {
        default: ({ item }: { item: (typeof notes)[number] }) =>
          h("p", { style: { height: `${item.height}px`, margin: 0 } }, item.id),
      },
    ),
  ]),
])
  .use(createPinia())
  .mount(document.body);
