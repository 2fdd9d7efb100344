import type { MessageContent } from "../../bridge/message.ts";
import type { Reader } from "../data/database.ts";

const NAMED = ["name", "title", "description", "address"];

/** What a person would look for to find this message again. Lines that tell of events have nothing. */
export function wordsOf(content: MessageContent): string {
  if ("richMessage" in content) {
    return content.richMessage
      .map((item) => ("text" in item ? item.text : "emotion" in item ? item.emotion : ""))
      .join("");
  }
  if ("forwardMessage" in content) return content.forwardMessage.title;
  if (content.contentType >= 1000) return "";
  const fields = new Map(Object.entries(content));
  return NAMED.flatMap((name) => fields.get(name) ?? []).join("\n");
}

/** What the organisation does not let anybody send. */
export const sensitiveWordTable = `CREATE TABLE sensitive_words (word TEXT PRIMARY KEY CHECK (word <> '')) STRICT, WITHOUT ROWID`;

export function hasSensitiveWords(organisation: Reader, content: MessageContent): boolean {
  const found = organisation.row`SELECT 1 FROM sensitive_words WHERE instr(lower(${wordsOf(content)}), lower(word))`;
  return found !== undefined;
}
