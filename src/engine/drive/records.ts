import { hash } from "node:crypto";
import type { CaboraItem, CaboraSpace, NotaroDocItem } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import { compareNames } from "../../common/nameOrder.ts";
import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import { lastingAddress } from "../sites/addresses.ts";
import { LEVEL, levelOfRank, ownSpaceOf } from "./rights.ts";

/** Value of `fileType` for folders. */
export const FOLDER = 1;

export const DOCUMENT_TYPE = { text: 0, sheet: 1 } as const;

const FIRST = 100_000;

/** Spaces that somebody may see, their own one first. */
export function spacesOf(organisation: Reader, person: UserId): CaboraSpace[] {
  const shared = organisation.rows<{ spaceId: string; name: string; rank: number; pos: number }>`
    WITH RECURSIVE units (id) AS (
      SELECT department FROM members WHERE person = ${person}
      UNION SELECT parent FROM units JOIN departments USING (id) WHERE parent IS NOT NULL
    ), holders (id) AS (SELECT ${person} UNION SELECT CAST(id AS TEXT) FROM units)
    SELECT drive_spaces.id AS spaceId, name, max(level % 4) AS rank, position AS pos
    FROM holders CROSS JOIN drive_rights ON holder = holders.id JOIN drive_spaces ON drive_spaces.id = place
    GROUP BY drive_spaces.id`;
  shared.sort((one, other) => one.pos - other.pos || compareNames(one.name, other.name));
  const own = { spaceId: ownSpaceOf(person), name: i18n.t("我的空间"), auth: LEVEL.manage, topTime: 0, pos: FIRST };
  return [own, ...shared.map(({ rank, ...space }) => ({ ...space, auth: levelOfRank(rank), topTime: 0 }))];
}

interface StoredItem {
  id: string;
  space: string;
  parent: string;
  kind: "folder" | "file" | "document";
  name: string;
  size: number;
  updaterName: string;
  updated: number;
  document: string;
  documentType: number | null;
  shareCode: string | null;
}

/** What lies in a folder: folders first, then by name. */
export function itemsIn(organisation: Reader, folder: string): CaboraItem[] {
  const stored = organisation.rows<StoredItem>`
    SELECT listed_drive_items.*, readable(updaterName, english_name, hides) AS updaterName
    FROM listed_drive_items JOIN people ON people.id = updater WHERE parent = ${folder} ORDER BY created`;
  const isFolder = ({ kind }: StoredItem) => Number(kind === "folder");
  return stored
    .sort((one, other) => isFolder(other) - isFolder(one) || compareNames(one.name, other.name))
    .map(itemRecord);
}

/** Another text as soon as something in the folder is new or gone, has another name or was changed by somebody else. */
export function markOf(organisation: Reader, folder: string): string {
  const { all } = organisation.row<{ all: string | null }>`
    SELECT group_concat(id || name || updater) AS "all" FROM listed_drive_items WHERE parent = ${folder}`!;
  return hash("sha256", all ?? "");
}

export function itemWith(organisation: Reader, id: string): CaboraItem | undefined {
  const stored = organisation.row<StoredItem>`SELECT * FROM listed_drive_items WHERE id = ${id}`;
  return stored && itemRecord(stored);
}

function itemRecord(stored: StoredItem): CaboraItem {
  const { id, document, documentType, shareCode } = stored;
  return {
    fileId: id,
    spaceId: stored.space,
    fatherId: stored.parent,
    name: stored.name,
    fileType: stored.kind === "folder" ? FOLDER : 2,
    size: stored.size,
    mtime: stored.updated,
    updateUserName: stored.updaterName,
    docId: document,
    shareCode: shareCode ?? "",
    docUrl: document && documentAddress(document, documentType ?? 0, shareCode ?? ""),
  };
}

export function documentAddress(id: string, type: number, shareCode: string): string {
  const query = new URLSearchParams({ docid: id, scode: shareCode });
  return lastingAddress("drive", `/cgi-bin/doc/${type === DOCUMENT_TYPE.sheet ? "excel" : "word"}?${query}`);
}

interface Wanted {
  /** Part of the title. */
  key?: string;
  /** Only this document, even if the person has never opened it. */
  id?: string;
}

/** Documents that somebody has opened, the last one first. The caller has to check whether they still have access. */
export function documentsOf(organisation: Reader, person: UserId, { key = "", id = "" }: Wanted = {}): NotaroDocItem[] {
  const stored = organisation.rows<Omit<NotaroDocItem, "url">>`
    SELECT documents.id AS docId, documents.type AS docType, title AS docTitle, share_code AS shareCode,
      CAST(creator AS INTEGER) AS creatorId, readable(people.name, english_name, hides) AS creatorName, coalesce(opened, 0) AS openTimeStamp
    FROM documents JOIN people ON people.id = creator
    LEFT JOIN document_visits ON document = documents.id AND person = ${person}
    WHERE home IN (SELECT id FROM drive_items) AND instr(caseless(title), caseless(${key}))
      AND iif(${id} = '', opened IS NOT NULL, documents.id = ${id})
    ORDER BY opened DESC, documents.id`;
  return stored.map((one) => ({ ...one, url: documentAddress(one.docId, one.docType, one.shareCode) }));
}
