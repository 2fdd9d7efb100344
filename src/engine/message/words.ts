import type { UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { shownWords } from "../../common/shownWords.ts";
import type { RoomId } from "../conversation/rooms.ts";
import type { Reader } from "../data/database.ts";
import { Hidden } from "../profile/hidden.ts";

const NAMED = ["name", "title", "description", "address"];

/** The text of a message, or the name of its file. Empty for events. */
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

/** The ways in which pages show the name of a mentioned person: each can choose which of their names comes first. */
const READINGS = [
  { everybody: "所有人", isEnglishNameFirst: false },
  { everybody: "everyone", isEnglishNameFirst: true },
];

/** All visible words of a message, including those that it forwards. Searches find it by these. */
export function allWordsOf(organisation: Reader, room: RoomId, content: MessageContent): string {
  if (content.contentType >= 1000) return "";
  const names = new Map<UserId, string[]>();
  const readings = READINGS.map(({ everybody, isEnglishNameFirst }) => {
    const nameOf = (id: UserId) => {
      if (id === "0") return everybody;
      if (!names.has(id)) names.set(id, namesOf(organisation, room, id));
      const [first = "", second] = isEnglishNameFirst ? names.get(id)!.toReversed() : names.get(id)!;
      return second ? `${first}(${second})` : first;
    };
    return [...new Set(shownWords(content, nameOf))].join("\n");
  });
  return [...new Set(readings)].join("\n");
}

function namesOf(organisation: Reader, room: RoomId, person: UserId): string[] {
  const called = organisation.row<{ name: string; englishName: string; nickName: string | null }>`
    SELECT name, iif(hides & ${Hidden.englishName}, '', english_name) AS englishName, nick_name AS nickName
    FROM people LEFT JOIN seats ON person = people.id AND room = ${room} WHERE people.id = ${person}`;
  if (!called) return [];
  return called.nickName ? [called.nickName] : [called.name, called.englishName].filter(Boolean);
}

/** Words that the organisation does not allow in messages. */
export const sensitiveWordTable = `CREATE TABLE sensitive_words (word TEXT PRIMARY KEY CHECK (word <> '')) STRICT, WITHOUT ROWID`;

export function hasSensitiveWords(organisation: Reader, content: MessageContent): boolean {
  const found = organisation.row`SELECT 1 FROM sensitive_words WHERE instr(caseless(${wordsOf(content)}), caseless(word))`;
  return found !== undefined;
}
