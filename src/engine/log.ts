import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { withoutQuery } from "../common/urlHelper.ts";
import { placeIn } from "../fileSystem/places.ts";

const LARGEST_FILE = 5 * 1024 * 1024;
const OLD_FILES = 3;

export interface Log {
  /** Also logs each command while on. */
  detailed: boolean;
  /** Prints warnings and errors to the console, and all lines if `detailed` is on. */
  isOnConsole: boolean;
  /** Writes the line before it returns. Level 0 is information, 4 an error. */
  write(level: number, text: string): void;
  /** For lines of the engine. It never throws. */
  note(level: number, text: string): void;
}

export function openLog(folder: string): Log {
  const nameOf = (age: number) => placeIn(folder, age === 0 ? "kelvo.log" : `kelvo.${age}.log`);
  const file = nameOf(0);

  const rotate = () => {
    for (let age = OLD_FILES - 1; age >= 0; age--) {
      if (statSync(nameOf(age), { throwIfNoEntry: false })) renameSync(nameOf(age), nameOf(age + 1));
    }
  };

  const write = (level: number, text: string) => {
    const line = Buffer.from(`${new Date().toISOString()} ${onOneLine(`${level} ${withoutQueries(text)}`)}\n`);
    mkdirSync(folder, { recursive: true });
    const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    if (size > 0 && size + line.length > LARGEST_FILE) rotate();
    appendFileSync(file, line);
    if (log.isOnConsole && (level > 0 || log.detailed)) console.log(line.toString().trimEnd());
  };

  const log: Log = {
    detailed: false,
    isOnConsole: false,
    write,
    note(level, text) {
      try {
        write(level, text);
      } catch (error) {
        console.error(`${text} (not logged: ${error})`);
      }
    },
  };
  return log;
}

/**
 * Removes the query from addresses: it may contain a code that opens somebody's account, and logs are sent to others.
 */
function withoutQueries(text: string): string {
  return text.replace(/[^\s"'<>]+/g, (word) => {
    const address = word.indexOf("://");
    return address < 0 ? word : word.slice(0, address) + withoutQuery(word.slice(address));
  });
}

/** Escapes line breaks, so that a text from outside cannot forge a line of the log. */
function onOneLine(text: string): string {
  return text.replace(/[\p{Cc}\u2028\u2029]/gu, (sign) =>
    sign === "\n" ? "\\n" : `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}
