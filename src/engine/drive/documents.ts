import { randomBytes, randomUUID } from "node:crypto";
import type { CaboraAuth } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import { organisationTime } from "../clock.ts";
import type { Reader, Writer } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import { addItem, type Place } from "./items.ts";
import { DOCUMENT_TYPE } from "./records.ts";
import { levelAt, mayEdit, mayLook } from "./rights.ts";

export interface NewDocument {
  type: number;
  title: string;
  text?: string;
}

/** Creates a document in a folder and returns its id. The rights to the folder apply to the document. */
export function addDocument(change: Writer, person: UserId, place: Place, given: NewDocument, now: number): string {
  const { type, title, text = "" } = given;
  const mark = type === DOCUMENT_TYPE.sheet ? "e2" : "w2";
  const id = `${mark}_${randomUUID().replaceAll("-", "")}`;
  const home = addItem(change, person, place, { kind: "document", name: title, document: id }, now);
  change.run`
    INSERT INTO documents (id, type, title, creator, home, share_code, version)
    VALUES (${id}, ${type}, ${title}, ${person}, ${home}, ${randomBytes(12).toString("hex")}, 1)`;
  change.run`
    INSERT INTO document_versions (document, version, text, author, saved)
    VALUES (${id}, 1, ${text}, ${person}, ${now})`;
  change.run`INSERT INTO document_visits (person, document, opened) VALUES (${person}, ${id}, ${now})`;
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

/** Undefined if the document was deleted. */
export function documentWith(organisation: Reader, id: string): StoredDocument | undefined {
  return organisation.row<StoredDocument>`
    SELECT documents.id, type, title, documents.creator, share_code AS shareCode, version
    FROM documents JOIN drive_items ON drive_items.id = home WHERE documents.id = ${id}`;
}

interface Version {
  version: number;
  text: string;
  author: UserId;
  authorName: string;
  saved: number;
}

export interface OpenDocument extends StoredDocument, Omit<Version, "version"> {
  level: CaboraAuth;
}

/** The present version. Undefined for people without access. */
export function readDocument(organisation: Reader, person: UserId, id: string): OpenDocument | undefined {
  const document = documentWith(organisation, id);
  const level = levelAt(organisation, person, id);
  if (!document || !mayLook(level)) return undefined;
  return { ...versionOf(organisation, id, document.version)!, ...document, level };
}

/** Reads the document and adds it to the person's list of opened ones. */
export function openDocument(organisation: Organisation, person: UserId, id: string): OpenDocument | undefined {
  return organisation.commit((change) => {
    const document = readDocument(change, person, id);
    if (document) {
      change.run`
        INSERT OR REPLACE INTO document_visits (person, document, opened)
        VALUES (${person}, ${id}, ${organisationTime(change)})`;
    }
    return document;
  });
}

interface Saved {
  version: number;
  /** Versions that others have saved since this person read the document. They are kept. */
  overtaken: Omit<Version, "text">[];
}

interface Written {
  text: string;
  /** The version on which it is based. */
  readAs: number;
}

/** Which unsaved texts of a person end with another one. Those of their other pages stay. */
interface Line {
  page: string;
  step: number;
  /** The text with which the page has begun. */
  from: string;
}

/** Saves a new version. No version is ever overwritten, so nothing that was reported as saved is lost. */
export function saveDocument(
  organisation: Organisation,
  person: UserId,
  id: string,
  { text, readAs }: Written,
  line: Line,
): Saved {
  return organisation.commit((change) => {
    const document = documentWith(change, id);
    if (!document) throw new Refusal(FAILED, i18n.t("文档已被删除"));
    if (!mayEdit(levelAt(change, person, id))) throw new Refusal(FAILED, i18n.t("没有编辑权限"));
    refuseTooLong(text);
    const overtaken = versionsOf(change, id, readAs);
    const [version, now] = [document.version + 1, organisationTime(change)];
    change.run`
      INSERT INTO document_versions (document, version, text, author, saved, based_on)
      VALUES (${id}, ${version}, ${text}, ${person}, ${now}, ${readAs})`;
    change.run`UPDATE documents SET version = ${version} WHERE id = ${id}`;
    change.run`UPDATE drive_items SET updater = ${person}, updated = ${now} WHERE document = ${id}`;
    endLine(change, person, id, line);
    return { version, overtaken };
  });
}

/**
 * Who has saved without having read this version, so that the present one lacks what it says. Follows back on which
 * version each is based.
 */
export function overtakerOf(organisation: Reader, id: string, seen: number): string | undefined {
  const present = documentWith(organisation, id)?.version ?? seen;
  const overtaker = organisation.row<{ name: string; basedOn: number }>`
    WITH RECURSIVE line AS (
      SELECT version, author, based_on FROM document_versions WHERE document = ${id} AND version = ${present}
      UNION
      SELECT earlier.version, earlier.author, earlier.based_on FROM line
      JOIN document_versions AS earlier ON document = ${id} AND earlier.version = line.based_on
      WHERE earlier.version > ${seen}
    )
    SELECT readable(name, english_name, hides) AS name, based_on AS basedOn
    FROM line JOIN people ON people.id = author WHERE based_on < ${seen}`;
  const says = (version: number) => versionOf(organisation, id, version)?.text;
  const isThere = overtaker && [overtaker.basedOn, present].some((version) => says(version) === says(seen));
  return isThere ? undefined : overtaker?.name;
}

export const LONGEST_TITLE = 100;

/**
 * Renames the document in all folders that list it. An empty title is refused, because nobody would find the document
 * again.
 */
export function nameDocument(organisation: Organisation, person: UserId, id: string, given: string): void {
  const title = given.replace(/\s+/g, " ").trim().slice(0, LONGEST_TITLE);
  organisation.commit((change) => {
    if (!mayEdit(levelAt(change, person, id))) throw new Refusal(FAILED, i18n.t("没有编辑权限"));
    if (title) change.run`UPDATE documents SET title = ${title} WHERE id = ${id}`;
  });
}

const LONGEST_TEXT = 1_000_000;

function refuseTooLong(text: string): void {
  if (text.length > LONGEST_TEXT) throw new Refusal(FAILED, i18n.t("文档内容过长，无法保存"));
}

/**
 * Keeps unsaved text of a document for its writer. It is there after the page or the client was closed, and also when
 * the writer has lost access to the document. Whoever has never opened it has nothing to keep.
 */
export function keepUnsaved(
  organisation: Organisation,
  person: UserId,
  id: string,
  { text, readAs }: Written,
  line: Line,
): void {
  const { page, step } = line;
  refuseTooLong(text);
  organisation.commit((change) => {
    const visit = change.row`SELECT 1 FROM document_visits WHERE person = ${person} AND document = ${id}`;
    if (!visit) throw new Refusal(FAILED, i18n.t("没有编辑权限"));
    // A page that is being left does not wait for the text before, which may arrive last.
    const isLate = change.row`
      SELECT 1 FROM unsaved_texts
      WHERE person = ${person} AND document = ${id} AND page = ${page} AND step > ${step}`;
    if (isLate) return;
    endLine(change, person, id, line);
    // All changes were undone.
    if (versionOf(change, id, readAs)?.text === text) return;
    change.run`
      INSERT INTO unsaved_texts (person, document, version, text, page, step)
      VALUES (${person}, ${id}, ${readAs}, ${text}, ${page}, ${step})`;
  });
}

function endLine(change: Writer, person: UserId, id: string, { page, from }: Line): void {
  change.run`
    DELETE FROM unsaved_texts
    WHERE person = ${person} AND document = ${id} AND (page = ${page} OR page || ' ' || step = ${from})`;
}

export function forgetUnsaved(organisation: Organisation, person: UserId, id: string, line: Line): void {
  organisation.commit((change) => endLine(change, person, id, line));
}

interface Unsaved extends Written {
  /** Names this text. The page gets another one with the next letter. */
  mark: string;
}

/** The newest first. */
export function unsavedTexts(organisation: Reader, person: UserId, id: string): Unsaved[] {
  return organisation.rows<Unsaved>`
    SELECT text, version AS readAs, page || ' ' || step AS mark FROM unsaved_texts
    WHERE person = ${person} AND document = ${id} ORDER BY rowid DESC`;
}

/** The mark of the text that a page shows, as long as it is there. After that the newest one, or nothing. */
export function markNow(organisation: Reader, person: UserId, id: string, shown: string): string {
  const found = organisation.row<{ mark: string }>`
    SELECT page || ' ' || step AS mark FROM unsaved_texts WHERE person = ${person} AND document = ${id}
    ORDER BY page || ' ' || step = ${shown} DESC, rowid DESC`;
  return found?.mark ?? "";
}

/** The newest version first. `after`: only versions that are newer than this one. */
export function versionsOf(organisation: Reader, id: string, after = 0): Omit<Version, "text">[] {
  return organisation.rows<Omit<Version, "text">>`
    SELECT version, author, readable(name, english_name, hides) AS authorName, saved FROM document_versions JOIN people ON people.id = author
    WHERE document = ${id} AND version > ${after} ORDER BY version DESC`;
}

export function versionOf(organisation: Reader, id: string, version: number): Version | undefined {
  return organisation.row<Version>`
    SELECT version, text, author, readable(name, english_name, hides) AS authorName, saved FROM document_versions JOIN people ON people.id = author
    WHERE document = ${id} AND version = ${version}`;
}
