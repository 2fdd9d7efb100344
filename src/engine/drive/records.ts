import type { CaboraItem, CaboraSpace, NotaroDocItem } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import { i18n } from "../../common/translator.ts";
import type { Reader } from "../data/database.ts";
import { lastingAddress } from "../sites/addresses.ts";
import { levelOfRank, ownSpaceOf } from "./rights.ts";

export const DOCUMENT_TYPE = { text: 0, sheet: 1 } as const;

interface StoredSpace {
  spaceId: string;
  name: string;
  creator: string;
  company: string;
  created: number;
  position: number;
  rank: number;
  holders: string;
}

/** Those that somebody may see, the own one first. */
export function spacesOf(organisation: Reader, person: UserId): CaboraSpace[] {
  const stored = organisation.rows<StoredSpace>`
    WITH RECURSIVE units (id) AS (
      SELECT department FROM members WHERE person = ${person}
      UNION SELECT parent FROM units JOIN departments USING (id) WHERE parent IS NOT NULL
    ), holders (id) AS (SELECT ${person} UNION SELECT CAST(id AS TEXT) FROM units)
    SELECT drive_spaces.id AS spaceId, drive_spaces.name, creator, company, created, drive_spaces.position, max(level % 4) AS rank,
      (SELECT json_group_array(json_object('id', CAST(holder AS INTEGER), 'auth', level, 'ctime', given,
        'type', iif(holder IN (SELECT id FROM people), 1, 2))) FROM drive_rights WHERE place = drive_spaces.id) AS holders
    FROM holders CROSS JOIN drive_rights ON holder = holders.id JOIN drive_spaces ON drive_spaces.id = place
    JOIN people ON people.id = creator
    GROUP BY drive_spaces.id ORDER BY drive_spaces.position, drive_spaces.name`;
  const { company, joined } = organisation.row<{ company: string; joined: number }>`
    SELECT company, joined FROM people WHERE id = ${person}`!;
  const own: StoredSpace = {
    ...{ spaceId: ownSpaceOf(person), name: i18n.t("我的空间"), creator: person, company, created: joined },
    ...{ position: OWN_POSITION, rank: 3, holders: "[]" },
  };
  return [own, ...stored].map(({ spaceId, name, creator, company, created, position, rank, holders }) => ({
    ...{ spaceId, name, type: position === OWN_POSITION ? 1 : 2, icon: "", auth: levelOfRank(rank) },
    authList: { info: JSON.parse(holders), quit_vid: [], version: 1 },
    ...{ topTime: 0, pos: position, ctime: created, mtime: created, createrVid: Number(creator) },
    ...{ createCorpId: Number(company), shareCorpId: 0, isExternal: false },
  }));
}

const OWN_POSITION = 100_000;

interface StoredItem {
  id: string;
  space: string;
  parent: string;
  kind: "folder" | "file" | "document";
  name: string;
  size: number;
  creator: UserId;
  creatorName: string;
  created: number;
  updater: UserId;
  updaterName: string;
  updated: number;
  document: string;
  documentType: number | null;
  shareCode: string | null;
}

/** What lies in a folder: folders first, then by name. */
export function itemsIn(organisation: Reader, folder: string): CaboraItem[] {
  const stored = organisation.rows<StoredItem>`
    SELECT * FROM listed_drive_items WHERE parent = ${folder} ORDER BY kind <> 'folder', name COLLATE NOCASE, created`;
  return stored.map(itemRecord);
}

export function itemWith(organisation: Reader, id: string): CaboraItem | undefined {
  const stored = organisation.row<StoredItem>`SELECT * FROM listed_drive_items WHERE id = ${id}`;
  return stored && itemRecord(stored);
}

function itemRecord(stored: StoredItem): CaboraItem {
  const { id, document, documentType, shareCode } = stored;
  return {
    ...{ fileId: id, spaceId: stored.space, fatherId: stored.parent, name: stored.name },
    ...{ fileType: stored.kind === "folder" ? 1 : 2, size: stored.size, ctime: stored.created, mtime: stored.updated },
    ...{ seqId: 0, fileStatus: 0, createrVid: Number(stored.creator), createrUserName: stored.creatorName },
    ...{ updateVid: Number(stored.updater), updateUserName: stored.updaterName },
    ...{ storeId: stored.kind === "file" ? id : "", sha: "", md5: "", encryKey: "", star: false, desc: "" },
    ...{ docId: document, shareCode: shareCode ?? "" },
    docUrl: document && documentAddress(document, documentType ?? 0, shareCode ?? ""),
    ...{ delVid: 0, delOriSpaceId: "", delRemainTime: 0 },
  };
}

export function documentAddress(id: string, type: number, shareCode: string): string {
  const query = new URLSearchParams({ docid: id, scode: shareCode });
  return lastingAddress("drive", `/cgi-bin/doc/${type === DOCUMENT_TYPE.sheet ? "excel" : "word"}?${query}`);
}

interface StoredDocument {
  docId: string;
  docType: number;
  docTitle: string;
  shareCode: string;
  creator: UserId;
  creatorName: string;
  author: UserId | null;
  saved: number | null;
  opened: number;
}

interface Wanted {
  /** A part of the title. */
  key?: string;
  /** Only this one, also when it was never opened. */
  id?: string;
}

/** Those that somebody has opened, the last one first. Whether they may still read them is for the caller to ask. */
export function documentsOf(
  organisation: Reader,
  person: UserId,
  { key = "", id = "" }: Wanted = {},
): StoredDocument[] {
  return organisation.rows<StoredDocument>`
    SELECT documents.id AS docId, documents.type AS docType, title AS docTitle, share_code AS shareCode, creator,
      people.name AS creatorName, author, saved, coalesce(opened, 0) AS opened
    FROM documents JOIN people ON people.id = creator
    LEFT JOIN document_visits ON document_visits.document = documents.id AND person = ${person}
    LEFT JOIN document_versions ON document_versions.document = documents.id
      AND document_versions.version = documents.version
    WHERE home IN (SELECT id FROM drive_items) AND instr(lower(title), lower(${key}))
      AND iif(${id} = '', opened IS NOT NULL, documents.id = ${id})
    ORDER BY opened DESC, documents.id`;
}

export function documentRecord(person: UserId, stored: StoredDocument): NotaroDocItem {
  const { docId, docType, docTitle, shareCode, creator, creatorName } = stored;
  const lastAuthor = Number(stored.author ?? creator);
  return {
    ...{ docId, docType, docTitle, docDesc: "", shareCode, url: documentAddress(docId, docType, shareCode) },
    ...{ creatorId: Number(creator), creatorName, lastmodifier: lastAuthor, lastModifierId: lastAuthor },
    ...{ openTimeStamp: stored.opened, updateTimeStamp: stored.saved ?? stored.opened },
    ...{ isCreator: creator === person, isDelete: false, isHide: false, mainId: "", mainIdDesc: "", invitorVid: 0 },
  };
}
