/** The page for widgets.test.ts: small components, and a list of the events that they have sent. */
import { createPinia } from "pinia";
import { createApp, h, ref } from "vue";
import type { UserId } from "../src/bridge/ids.ts";
import { installPageHelpers } from "../src/bridge/pageHelpers.ts";
import type { PageMessage } from "../src/bridge/pageMessage.ts";
import CommonInput from "../src/renderer/components/commonInput/CommonInput.vue";
import CommonDialog from "../src/renderer/components/dialog/CommonDialog.vue";
import OpenChatDialog from "../src/renderer/components/dialog/OpenChatDialog.vue";
import ListEnd from "../src/renderer/components/listEnd/ListEnd.vue";
import FaultBoundary from "../src/renderer/components/messages/row/FaultBoundary.vue";
import Popover from "../src/renderer/components/popover/Popover.vue";
import QzBtn from "../src/renderer/components/qzbtn/QzBtn.vue";
import SearchBar from "../src/renderer/components/searchBar/SearchBar.vue";
import TagInput, { type SearchTag } from "../src/renderer/components/tagInput/TagInput.vue";
import UnreadCountView from "../src/renderer/components/unreadCount/UnreadCountView.vue";
import { Event } from "../src/renderer/lib/event.ts";

const nobody = () => {};
installPageHelpers({ send: nobody, invoke: async () => {}, invokeSync: nobody, on: nobody, once: nobody, off: nobody });

const page = { told: [] as string[], closeAllDialogs: () => Event.$emit("closeAllDialog") };
declare global {
  var widgetPage: typeof page;
}
globalThis.widgetPage = page;

const tell = (what: string) => () => void page.told.push(what);
const popover = ref<InstanceType<typeof Popover>>();
const isAsking = ref(false);
const domain = ref("");
const question = { title: "question" };
const typed = ref("");
const conditions = ref<readonly SearchTag[]>([
  { key: "from", title: "from", text: "ada" },
  { key: "day", title: "day", text: "<b>today</b>" },
]);
const isListShown = ref(false);
const rows = ref(0);
const showList = () => {
  isListShown.value = true;
};
/** Loads more rows. The third call fails. */
async function loadRows() {
  page.told.push(`load ${rows.value}`);
  if (page.told.length === 3) throw new Error("No more today");
  rows.value += 3;
}
const ask = () => {
  isAsking.value = true;
};
const keep = (text: string) => {
  domain.value = text;
};
function Card({ text }: { text?: string }) {
  const failing = () => {
    throw new Error(text);
  };
  return h(QzBtn, { onClick: failing }, () => text ?? failing());
}
const sharing = ref<{ topInfo: string; userIds: UserId[]; isHasMsg: boolean; msgInfo: string }>();
const shareWith = (count: number) => {
  const userIds = Array.from({ length: count }, (_, number) => String(number + 1) as UserId);
  sharing.value = { topInfo: `${count} people`, userIds, isHasMsg: count > 5, msgInfo: "[link] news" };
};
addEventListener("keydown", ({ key }) => key === "F2" && page.told.push("key"));

createApp(() => [
  h(CommonInput, {
    value: domain.value,
    "onUpdate:value": keep,
    title: "domain",
    englishKeyboard: true,
    inputReplaceReg: /\s/g,
  }),
  h(QzBtn, { loading: true, onClick: tell("busy") }, () => "busy"),
  h(QzBtn, { onClick: () => popover.value?.isOpenPopover(true) }, () => "open"),
  h(Popover, { ref: popover }, { content: () => h(CommonInput, { title: "entry", onClick: tell("entry") }) }),
  h(QzBtn, { onClick: ask }, () => "ask"),
  h(CommonDialog, { inner: isAsking.value, options: question, onOnResult: tell("answer") }),
  h(QzBtn, { onClick: () => shareWith(5) }, () => "share with 5"),
  h(QzBtn, { onClick: () => shareWith(7) }, () => "share with 7"),
  h(OpenChatDialog, {
    visible: sharing.value !== undefined,
    options: sharing.value,
    onOnResult(result) {
      sharing.value = undefined;
      page.told.push(JSON.stringify(result));
    },
  }),
  [{ text: "card" }, {}].map((card) => h(FaultBoundary, { message: {} as PageMessage }, () => h(Card, card))),
  [0, 9, 99, 100].map((unreadCount) => h(UnreadCountView, { unreadCount })),
  [0, 5].map((unreadCount) => h(UnreadCountView, { item: { unreadCount, isBlocked: true } })),
  ["hidden", "seen"].map((name) =>
    h(
      "div",
      { style: { display: name === "hidden" ? "none" : "" } },
      h(SearchBar, { modelValue: "", placeHolder: name }),
    ),
  ),
  h(TagInput, {
    placeholder: "conditions",
    modelValue: typed.value,
    "onUpdate:modelValue": (text) => {
      typed.value = text;
    },
    tags: conditions.value,
    "onUpdate:tags": (tags) => {
      conditions.value = tags;
    },
  }),
  h(QzBtn, { onClick: showList }, () => "show list"),
  h("div", { id: "list", style: { height: "100px", overflow: "auto", display: isListShown.value ? "" : "none" } }, [
    Array.from({ length: rows.value }, (_, row) => h("p", { key: row, style: { height: "30px", margin: 0 } }, row)),
    h(ListEnd, { load: loadRows, distance: 10 }),
  ]),
])
  .use(createPinia())
  .directive("drag", {})
  .mount(document.body);
