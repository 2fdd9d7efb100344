import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import type { Reader, Writer } from "../data/database.ts";
import { LEVEL, levelAt, mayDownload, mayLook } from "./rights.ts";

/** What messages bring from the drive. Whoever has the message may have it up to this level, until it is recalled. */
export const messageRightTable = `
  CREATE TABLE message_rights (
    place TEXT NOT NULL,
    message TEXT NOT NULL,
    level INTEGER NOT NULL CHECK (level IN (1, 4)),
    PRIMARY KEY (place, message)
  ) STRICT, WITHOUT ROWID;`;

/**
 * Lets those who get a message read the documents and download the files that it names: as cards, as links, or inside a
 * forwarded record. Only what its sender may have counts, because anybody can write down an id.
 */
export function openToReaders(change: Writer, sender: UserId, message: MessageId, content: MessageContent): void {
  const written = JSON.stringify(content);
  const give = (place: string, level: number) =>
    change.run`INSERT INTO message_rights (place, message, level) VALUES (${place}, ${message}, ${level})`;
  for (const id of documentsIn(change, written)) if (mayLook(levelAt(change, sender, id))) give(id, LEVEL.look);
  for (const id of filesIn(change, written)) if (mayDownload(levelAt(change, sender, id))) give(id, LEVEL.download);
}

function documentsIn(organisation: Reader, written: string): string[] {
  if (!written.includes("scode=")) return []; // most messages need no search through all documents
  return organisation.rows<{ id: string }>`
    SELECT id FROM documents WHERE share_code <> '' AND instr(${written}, 'scode=' || share_code)`.map(({ id }) => id);
}

function filesIn(organisation: Reader, written: string): string[] {
  if (!written.includes('"storeId"')) return [];
  return organisation.rows<{ id: string }>`
    SELECT DISTINCT drive_items.id FROM json_tree(${written}) AS field JOIN drive_items ON drive_items.id = field.value
    WHERE field.key = 'storeId' AND kind = 'file'`.map(({ id }) => id);
}
