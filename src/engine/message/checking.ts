import type { MessageContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import { type Form, fieldsOf, isDeeper, number, optional, record, text, truth, Unfit } from "../forms.ts";
import { readContent, TooLong } from "./contentForms.ts";

/** With what the engine keeps beside it. */
export type StoredContent = MessageContent & {
  /** The network from which it was sent. */
  netStatus?: number;
  isContainSensitiveWords?: boolean;
  /** Why it did not arrive. */
  failure?: number;
  /** Of an event that pages have no sentence for. */
  sentence?: Sentence;
  /** Of a card, by the place of each in the content, such as "buttons.0.name". */
  wording?: Record<string, Sentence>;
};

/** Each reader gets it in their own language, with the person's present name in the place of "{name}". */
export interface Sentence {
  text: string;
  /** What all others than the sender read in its place. */
  toOthers?: string;
  person?: string;
  values?: Record<string, string | number>;
  /** Values that are translated too. */
  terms?: Record<string, string>;
}

/** Records inside records take three levels each. */
const DEEPEST = 60;
/** As JSON: enough for a record of a thousand long messages. */
const LONGEST = 4_000_000;

const value: Form<string | number> = (given) => (typeof given === "number" ? given : text()(given));

const named =
  <One>(form: Form<One>): Form<Record<string, One>> =>
  (given) =>
    Object.fromEntries(Object.entries(fieldsOf(given)).map(([name, one]) => [name, form(one)]));

const sentence = record<Sentence>({
  text: text(),
  toOthers: optional(text()),
  person: optional(text()),
  values: optional(named(value)),
  terms: optional(named(text())),
});

type Addition = "netStatus" | "isContainSensitiveWords" | "failure" | "sentence" | "wording";

const additions = record<Pick<StoredContent, Addition>>({
  netStatus: optional(number),
  isContainSensitiveWords: optional(truth),
  failure: optional(number),
  sentence: optional(sentence),
  wording: optional(named(sentence)),
});

/**
 * What somebody sends, as it may reach others, whose clients rely on its form. All messages pass here once, as they
 * would at a server.
 */
export function checked(given: StoredContent): StoredContent {
  try {
    const content = readStoredContent(given);
    if (JSON.stringify(content).length > LONGEST) throw new TooLong();
    return content;
  } catch (error) {
    if (error instanceof TooLong) throw new Refusal(FAILED, i18n.t("发送消息内容超长，请分条发送"));
    throw error instanceof Unfit ? malformed() : error;
  }
}

export const malformed = () => new Refusal(FAILED, i18n.t("消息内容有误，无法发送"));

/** For what lies in the organisation's file, into which other programs may have written anything. */
export function readable(stored: string): StoredContent {
  try {
    if (stored.length <= LONGEST) return readableContent(JSON.parse(stored));
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
  }
  return { contentType: ContentType.UNREADABLE };
}

export function readableContent(given: unknown): StoredContent {
  try {
    return readStoredContent(given);
  } catch (error) {
    if (!(error instanceof Unfit)) throw error;
    return { contentType: ContentType.UNREADABLE };
  }
}

function readStoredContent(given: unknown): StoredContent {
  if (isDeeper(given, DEEPEST)) throw new Unfit();
  return { ...readContent(given), ...additions(given) };
}
