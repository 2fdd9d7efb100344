import { computed, onMounted, onScopeDispose, type Ref, ref } from "vue";
import { defaultValue } from "../../../common/layout.ts";
import { getValue, getValueFromCache, saveLayoutSize } from "../../lib/windowTool.ts";
import { listInNarrowerWindow, widestList } from "./sizes.ts";
import { ownWidth } from "./windowWidth.ts";

interface Limits {
  least: number;
  most: number;
}

/** A pane whose size can be changed by dragging. */
export interface Pane {
  readonly size: number;
  /** Called when dragging begins. The returned function sets the growth since then. */
  startDrag(): (growth: number) => void;
  endDrag(): void;
}

/** The least height that the editor leaves to the messages. */
const LEAST_FOR_MESSAGES = 160;
const LEAST_BESIDE_FOUND = 40;
const NARROWEST_DRAGGED_SIDE_BAR = 140;
const NARROWEST_HISTORY_SEARCH = 278;
const LEAST_FOR_HISTORY = 502;
/** The share of a window that gets narrower. */
const HISTORY_SEARCH_SHARE = 0.294;

const within = (size: number, { least, most }: Limits) => Math.max(least, Math.min(most, Math.round(size)));

type PaneName = "historySearch" | "homeChat" | "homeEditor" | "homeSideBar" | "homeSearchList" | "workbanch";

/** One size for all panes of the same name. */
const wantedSizes: Partial<Record<PaneName, Ref<number>>> = {};

/** A chosen size applies to all chats, and is stored for the next start. */
function usePane(name: PaneName, shown: () => Limits, dragged = shown) {
  wantedSizes[name] ??= ref(getValueFromCache(name));
  const wanted = wantedSizes[name];
  onMounted(async () => {
    wanted.value = await getValue(name);
  });
  const size = computed(() => within(wanted.value, shown()));

  function keep(next: number): void {
    wanted.value = next;
    if (next !== getValueFromCache(name)) saveLayoutSize(name, next);
  }

  const pane: Pane = {
    get size() {
      return size.value;
    },
    startDrag() {
      const start = size.value;
      const { least, most } = dragged();
      // A pane that already exceeds a limit must not jump when dragging begins.
      const limits = { least: Math.min(least, start), most: Math.max(most, start) };
      return (growth) => {
        wanted.value = within(start + growth, limits);
      };
    },
    endDrag: () => keep(wanted.value),
  };
  return { pane, keep };
}

export function useListPane(pageWidth: () => number): Pane {
  const least = defaultValue.homeChat;
  const { pane, keep } = usePane(
    "homeChat",
    () => ({ least, most: Number.POSITIVE_INFINITY }),
    () => ({ least, most: Math.floor(widestList(pageWidth())) }),
  );

  onNarrower((width) => {
    // Smaller widths only occur when the window changes to the sign-in.
    if (width >= defaultValue.mainWinSize.width) keep(listInNarrowerWindow(pane.size, width));
  });
  return pane;
}

function onNarrower(giveWay: (width: number) => void): void {
  let lastWidth = ownWidth();
  function resized(): void {
    const width = ownWidth();
    if (width < lastWidth) giveWay(width);
    lastWidth = width;
  }
  addEventListener("resize", resized);
  onScopeDispose(() => removeEventListener("resize", resized));
}

/** The pane of the message manager. */
export function useHistoryPane(): Pane {
  const { pane, keep } = usePane("historySearch", () => ({
    least: NARROWEST_HISTORY_SEARCH,
    most: innerWidth - LEAST_FOR_HISTORY,
  }));
  onNarrower((width) => keep(Math.min(pane.size, Math.round(HISTORY_SEARCH_SHARE * width))));
  return pane;
}

export function useEditorPane(columnHeight: () => number): Pane {
  return usePane("homeEditor", () => ({ least: defaultValue.homeEditor, most: columnHeight() - LEAST_FOR_MESSAGES }))
    .pane;
}

/** A pane that lies over the page. It leaves a part of the page visible. */
export function useFoundPane(name: "homeSearchList" | "workbanch"): Pane {
  const width = ref(innerWidth);
  const resized = () => {
    width.value = innerWidth;
  };
  addEventListener("resize", resized);
  onScopeDispose(() => removeEventListener("resize", resized));
  const most = () => width.value - defaultValue.sideNavBar - LEAST_BESIDE_FOUND;
  return usePane(name, () => ({ least: defaultValue.homeSearchList, most: most() })).pane;
}

export function useSideBarPane(): Pane {
  const most = defaultValue.homeSideBarMax;
  return usePane(
    "homeSideBar",
    () => ({ least: defaultValue.homeSideBar, most }),
    () => ({ least: NARROWEST_DRAGGED_SIDE_BAR, most }),
  ).pane;
}
