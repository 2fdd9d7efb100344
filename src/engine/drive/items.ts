import { randomUUID } from "node:crypto";
import { extname } from "node:path";
import type { UserId } from "../../bridge/ids.ts";
import type { Reader, Writer } from "../data/database.ts";

export interface Place {
  space: string;
  /** At the top level this is the id of the space. */
  folder: string;
}

interface NewItem {
  kind: "folder" | "file" | "document";
  name: string;
  size?: number;
  /** The id under which the bytes are stored. */
  file?: string;
  document?: string;
}

/** Endings of ids, by which pages know what an id stands for. Random ids never end like this. */
const MARKS = { folder: "_d", file: "", document: "" } as const;

export function addItem(change: Writer, person: UserId, place: Place, given: NewItem, now: number): string {
  const { kind, size = 0, file = "", document = "" } = given;
  const mark = document ? `_${document.slice(0, 2)}` : MARKS[kind];
  const id = randomUUID().replaceAll("-", "") + mark;
  const name = kind === "document" ? given.name : freeName(change, place.folder, given.name);
  change.run`
    INSERT INTO drive_items (id, space, parent, kind, name, size, file, document, creator, created, updater, updated)
    VALUES (${id}, ${place.space}, ${place.folder}, ${kind}, ${name}, ${size}, ${file}, ${document},
      ${person}, ${now}, ${person}, ${now})`;
  return id;
}

/** Returns the name, with a number if the folder has it already. */
function freeName(organisation: Reader, folder: string, wanted: string): string {
  const extension = extname(wanted);
  const stem = wanted.slice(0, wanted.length - extension.length);
  let name = wanted;
  for (let count = 1; hasName(organisation, folder, name); count++) name = `${stem}(${count})${extension}`;
  return name;
}

const hasName = (organisation: Reader, folder: string, name: string): boolean =>
  organisation.row`SELECT 1 FROM drive_items WHERE parent = ${folder} AND name = ${name}` !== undefined;

/** Deletes an item, everything below it, and all rights to it: the id must not give access to something else later. */
export function removeItem(change: Writer, id: string): void {
  const gone = change.rows<{ id: string }>`
    WITH RECURSIVE gone (id) AS (
      SELECT ${id} UNION SELECT drive_items.id FROM gone JOIN drive_items ON parent = gone.id
    ) SELECT id FROM gone`;
  const ids = JSON.stringify(gone.map((one) => one.id));
  // A document that was created here is also removed from other folders that list it.
  change.run`
    DELETE FROM drive_items WHERE document IN (
      SELECT id FROM documents WHERE home IN (SELECT value FROM json_each(${ids})))`;
  change.run`DELETE FROM drive_rights WHERE place IN (SELECT value FROM json_each(${ids}))`;
  change.run`DELETE FROM message_rights WHERE place IN (SELECT value FROM json_each(${ids}))`;
  change.run`DELETE FROM drive_items WHERE id IN (SELECT value FROM json_each(${ids}))`;
}
