import { computed } from "vue";
import type { WorkbenchTag } from "../../../../bridge/workbench.ts";
import { type WorkbenchMode, WorkbenchType } from "../../../../common/workbench.ts";
import type { WorkbenchState } from "./state.ts";

interface At {
  type?: WorkbenchType;
}

/** Tabs are the same when their ids are: callers pass copies. */
export function tabMutations(state: WorkbenchState) {
  const tagsOf = ({ type = WorkbenchType.default }: At) => state.workbenchTagsMap[type] ?? [];

  function UPDATE_TAGS({ type = WorkbenchType.default, tags = [] }: At & { tags?: WorkbenchTag[] }): void {
    state.workbenchTagsMap[type] = tags;
  }

  function update({ tagId, ...at }: At & { tagId: WorkbenchTag["tagId"] }, told: Partial<WorkbenchTag>): void {
    const tag = tagsOf(at).find((each) => each.tagId === tagId);
    if (tag) Object.assign(tag, told);
  }

  return {
    currentTag: computed(() => state.currentWorkbench && state.currentTagMap[state.currentWorkbench]),
    currentWorkbenchTags: computed(() => (state.currentWorkbench ? tagsOf({ type: state.currentWorkbench }) : [])),

    SET_CURRENT_WORKBENCH({ type }: { type: WorkbenchType | null }): void {
      state.currentWorkbench = type;
    },

    SET_WORKBENCH_WIN_MODE({ type = WorkbenchType.default, mode }: At & { mode: WorkbenchMode }): void {
      state.workbenchModeMap[type] = mode;
    },

    UPDATE_TAGS,

    SET_CURRENTTAG({ type = WorkbenchType.default, tag }: At & { tag: WorkbenchTag | null }): void {
      state.currentTagMap[type] = tag;
    },

    UPDATE_TAG_WEBTITLE({ title, ...tab }: Parameters<typeof update>[0] & { title: string }): void {
      update(tab, { webTitle: title });
    },
    UPDATE_TAG_WEBFINISHLOAD({ webFinishLoad, ...tab }: Parameters<typeof update>[0] & { webFinishLoad: boolean }) {
      update(tab, { webFinishLoad });
    },
    UPDATE_TAG_FAVICON({ favicon, ...tab }: Parameters<typeof update>[0] & { favicon: string }): void {
      update(tab, { favicon });
    },

    /** One that is open already takes what is new and keeps its place. */
    ADD_TAG({ tag, ...at }: At & { tag: WorkbenchTag }): void {
      const open = tagsOf(at).find(({ tagId }) => tagId === tag.tagId);
      if (open) Object.assign(open, tag);
      else UPDATE_TAGS({ ...at, tags: [...tagsOf(at), tag] });
    },

    /** The tab to be shown instead, when the one removed was shown: the next one, else the one before. */
    REMOVE_TAG({ tag, ...at }: At & { tag: WorkbenchTag }): WorkbenchTag | undefined {
      const { type = WorkbenchType.default } = at;
      const tags = tagsOf(at);
      const place = tags.findIndex(({ tagId }) => tagId === tag.tagId);
      if (place < 0 || tags[place]?.isAppHome) return undefined;
      state.justCloseTagMap[type] = tag;
      UPDATE_TAGS({ type, tags: tags.toSpliced(place, 1) });
      return state.currentTagMap[type]?.tagId === tag.tagId ? (tags[place + 1] ?? tags[place - 1]) : undefined;
    },

    REMOVE_OTHER_TAG({ tag, ...at }: At & { tag: WorkbenchTag }): void {
      UPDATE_TAGS({ ...at, tags: tagsOf(at).filter(({ tagId, isAppHome }) => isAppHome || tagId === tag.tagId) });
    },

    REMOVE_JUSTCLOSE_TAG({ type = WorkbenchType.default }: At): void {
      state.justCloseTagMap[type] = null;
    },
  };
}
