import type { PlaceSearch } from "../../../bridge/commands/conversation.ts";
import type { SearchTags } from "../../../bridge/pageMessage.ts";
import { timeBefore } from "../../lib/times.ts";

export type WordKind = NonNullable<PlaceSearch["keywords"]>[number]["type"];
export type Condition = { kind: WordKind; word: string } | { kind: "time"; word: TimeRange };

export const TIME_RANGES = ["不限", "最近一周", "最近一个月", "最近三个月"] as const;
export type TimeRange = (typeof TIME_RANGES)[number];

/** The order in which the engine expects them. */
const WORD_KINDS = ["participant", "groupConversation", "message", "file", "all"] as const satisfies WordKind[];

const BACK = { 最近一周: { days: 7 }, 最近一个月: { months: 1 }, 最近三个月: { months: 3 } } as const;

export const keyOf = ({ kind, word }: Condition): string => (kind === "time" ? kind : `${kind}:${word}`);

export function wordsOf(conditions: readonly Condition[], kind: WordKind): string[] {
  return conditions.filter((condition) => condition.kind === kind).map(({ word }) => word);
}

/** In seconds. 0 for no limit. */
export function startOf(range: TimeRange, now: number): number {
  return range === "不限" ? 0 : Math.floor(Number(timeBefore(now, BACK[range])) / 1000);
}

export function searchFor(conditions: readonly Condition[], now: number): PlaceSearch {
  const keywords = WORD_KINDS.map((type) => ({ type, words: wordsOf(conditions, type) })).filter(
    ({ words }) => words.length > 0,
  );
  const time = conditions.find((condition) => condition.kind === "time");
  return {
    searchType: "messageManager",
    startTime: time ? startOf(time.word, now) : 0,
    endTime: Math.floor(now / 1000),
    isNeedKeyword: keywords.length > 0,
    ...(keywords.length > 0 && { keywords }),
  };
}

/** The words to highlight in messages. */
export function highlightsOf(conditions: readonly Condition[]): SearchTags {
  const [all, chat, file] = (["all", "message", "file"] as const).map((kind) => wordsOf(conditions, kind));
  return { all, chat, file };
}

/** Separators of words. The last one that a text contains divides it, so that words may contain the others. */
const SEPARATORS = [",", "，", " ", ";", "；"];

export function piecesOf(text: string): string[] {
  const separator = SEPARATORS.findLast((sign) => text.includes(sign));
  const pieces = separator ? text.split(separator) : [text];
  return [...new Set(pieces.map((piece) => piece.trim()).filter(Boolean))];
}

/** Joins words so that `piecesOf` gives the same words again. */
export function textOf(words: readonly string[]): string {
  const text = words.join(" ");
  return piecesOf(text).join() === words.join() ? text : words.map((word) => `${word}；`).join("");
}
