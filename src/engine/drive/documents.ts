import { randomBytes, randomUUID } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { Reader, Writer } from "../data/database.ts";
import { addItem, type Place } from "./items.ts";
import { DOCUMENT_TYPE } from "./records.ts";

export interface NewDocument {
  type: number;
  title: string;
  text?: string;
}

/** Made in a folder, whose rights hold for it from then on. Answers its id. */
export function addDocument(change: Writer, person: UserId, place: Place, given: NewDocument, now: number): string {
  const { type, title, text = "" } = given;
  const mark = type === DOCUMENT_TYPE.sheet ? "e2" : "w2";
  const id = `${mark}_${randomUUID().replaceAll("-", "")}`;
  const home = addItem(change, person, place, { kind: "document", name: title, document: id }, now);
  change.run`
    INSERT INTO documents (id, type, title, creator, home, share_code, version)
    VALUES (${id}, ${type}, ${title}, ${person}, ${home}, ${randomBytes(12).toString("hex")}, 1)`;
  change.run`INSERT INTO document_versions VALUES (${id}, 1, ${text}, ${person}, ${now})`;
  change.run`INSERT INTO document_visits VALUES (${person}, ${id}, ${now})`;
  return id;
}

export interface StoredDocument {
  id: string;
  type: number;
  title: string;
  creator: UserId;
  shareCode: string;
  version: number;
}

/** Nothing once it is deleted. */
export function documentWith(organisation: Reader, id: string): StoredDocument | undefined {
  return organisation.row<StoredDocument>`
    SELECT documents.id, type, title, documents.creator, share_code AS shareCode, version
    FROM documents JOIN drive_items ON drive_items.id = home WHERE documents.id = ${id}`;
}
