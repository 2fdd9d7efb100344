import type { MessageContent } from "../../bridge/message.ts";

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
