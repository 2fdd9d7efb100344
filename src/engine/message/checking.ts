import type { MessageContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import { type Form, fieldsOf, isDeeper, number, optional, record, text, truth, Unfit } from "../forms.ts";
import { isUnknown, readContent, TooLong } from "./contentForms.ts";

/** The content of a message with further fields that only the engine uses. */
export type StoredContent = MessageContent & {
  /** The network in which it was sent. */
  netStatus?: number;
  isContainSensitiveWords?: boolean;
  /** Code of the reason why it was not sent. */
  failure?: number;
  /** For events without a text in pages. */
  sentence?: Sentence;
  /** The texts of a card, by their path in the content, such as "buttons.0.name". */
  wording?: Record<string, Sentence>;
};

/** A text that is translated for each reader. "{name}" is replaced by the person's present name. */
export interface Sentence {
  text: string;
  /** A different text for everybody but the sender. */
  toOthers?: string;
  person?: string;
  /** Further people, whose present names are values. */
  people?: Record<string, string>;
  values?: Record<string, string | number>;
  /** Values that have to be translated as well. */
  terms?: Record<string, string>;
}

/** Largest depth of nested objects. Each forwarded record adds three levels. */
const DEEPEST = 60;
/** Largest length as JSON. A record of a thousand long messages fits. */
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
  people: optional(named(text())),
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
 * Checks a message before it is stored, because other clients rely on its form. All messages pass through here once.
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

/** Reads a stored content. Other programs may have written it, so it is checked too. */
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
    const fields = fieldsOf(given);
    return readStoredContent(
      isUnknown(fields.contentType) ? { ...fields, contentType: ContentType.UNSUPPORTED } : given,
    );
  } catch (error) {
    if (!(error instanceof Unfit)) throw error;
    return { contentType: ContentType.UNREADABLE };
  }
}

function readStoredContent(given: unknown): StoredContent {
  if (isDeeper(given, DEEPEST)) throw new Unfit();
  return { ...readContent(given), ...additions(given) };
}
