import { computed, shallowRef } from "vue";
import type { SearchTag } from "../../components/tagInput/TagInput.vue";
import { t } from "../../lib/translator.ts";
import { type Condition, keyOf, TIME_RANGES, type TimeRange, type WordKind, wordsOf } from "./conditions.ts";

export const labelOf = (kind: Condition["kind"]): string =>
  ({
    participant: t("参与人"),
    groupConversation: t("群名"),
    message: t("聊天记录"),
    file: t("文件名"),
    all: t("全部"),
    time: t("时间"),
  })[kind];

export const rangeLabelOf = (range: TimeRange): string =>
  ({
    不限: t("不限"),
    最近一周: t("最近一周"),
    最近一个月: t("最近一个月"),
    最近三个月: t("最近三个月"),
  })[range];

/** The conditions of the search. Tags, fields and the request are all made from this list. */
export function useConditions() {
  const conditions = shallowRef<readonly Condition[]>([]);

  function add(kind: WordKind, words: readonly string[]): void {
    setWords(kind, [...wordsOf(conditions.value, kind), ...words]);
  }

  /** Words that stay keep their positions. */
  function setWords(kind: WordKind, words: readonly string[]): void {
    const old = wordsOf(conditions.value, kind);
    const added = [...new Set(words)].filter((word) => !old.includes(word));
    const stays = (condition: Condition) => condition.kind !== kind || words.includes(condition.word);
    if (added.length === 0 && conditions.value.every(stays)) return;
    conditions.value = [...conditions.value.filter(stays), ...added.map((word) => ({ kind, word }))];
  }

  const timeRange = computed({
    get: () => conditions.value.find((condition) => condition.kind === "time")?.word ?? TIME_RANGES[0],
    set(word: TimeRange) {
      const others = conditions.value.filter(({ kind }) => kind !== "time");
      conditions.value = word === TIME_RANGES[0] ? others : [...others, { kind: "time", word }];
    },
  });

  const tags = computed({
    get: (): SearchTag[] =>
      conditions.value.map((condition) => ({
        key: keyOf(condition),
        title: labelOf(condition.kind),
        text: condition.kind === "time" ? rangeLabelOf(condition.word) : condition.word,
      })),
    /** The field can only remove conditions. */
    set(left: readonly SearchTag[]) {
      const keys = new Set(left.map(({ key }) => key));
      conditions.value = conditions.value.filter((condition) => keys.has(keyOf(condition)));
    },
  });

  return { conditions, add, setWords, timeRange, tags };
}

export type Conditions = ReturnType<typeof useConditions>;
