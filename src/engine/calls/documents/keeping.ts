import { existsSync } from "node:fs";
import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { VoipRoomMemberStatus as Status } from "../../../common/codes/meeting.ts";
import { placeIn } from "../../../fileSystem/places.ts";
import { writeWhole } from "../../../fileSystem/wholeFile.ts";
import { FAILED, Refusal } from "../../answers.ts";
import type { Context } from "../../context.ts";
import type { Reader } from "../../data/database.ts";
import type { Organisation } from "../../data/organisation.ts";
import type { TimedWork } from "../../timekeeping.ts";
import { pageFile } from "./pageFiles.ts";

/** Removed in one transaction. Other clients can write between two of them. */
const PAGES_AT_ONCE = 20;

/** The folder with the pages that this client has fetched or made. */
export const folderOf = ({ dataDir }: Pick<Context, "dataDir">) => join(dataDir, "shared_documents");

/** A document is wanted as long as the person who presents it is in the room. */
export function isWanted(organisation: Reader, id: string): boolean {
  const found = organisation.row`
    SELECT 1 FROM shared_documents JOIN call_members ON call_members.room = shared_documents.room AND person = presenter
    WHERE id = ${id} AND status = ${Status.kEnterStatus}`;
  return found !== undefined;
}

export function removeDocument(organisation: Organisation, id: string): void {
  organisation.commit((change) => change.run`DELETE FROM shared_documents WHERE id = ${id}`);
}

/** Fetches the picture of a page if it is not here yet, and returns its path. */
export async function fetchPage(context: Context, id: string, page: number): Promise<string> {
  const folder = placeIn(folderOf(context), id);
  const place = pageFile(folder, page);
  if (existsSync(place)) return place;
  const stored = context.organisation.row<{ picture: Uint8Array }>`
    SELECT picture FROM document_pages WHERE document = ${id} AND page = ${page}`;
  if (!stored) throw new Refusal(FAILED);
  await mkdir(folder, { recursive: true });
  return writeWhole(place, (part) => writeFile(part, stored.picture));
}

/** Removes documents that nobody presents any more, in the organisation's file and on this machine. */
export const removeOldDocuments: TimedWork = (context) => {
  const { organisation } = context;
  for (const { id } of organisation.rows<{ id: string }>`SELECT id FROM shared_documents`) {
    if (!isWanted(organisation, id)) removeDocument(organisation, id);
  }
  const old = organisation.rows<{ rowid: number }>`
    SELECT rowid FROM document_pages WHERE document NOT IN (SELECT id FROM shared_documents) LIMIT ${PAGES_AT_ONCE}`;
  if (old.length > 0) {
    organisation.commit((change) => {
      for (const { rowid } of old) change.run`DELETE FROM document_pages WHERE rowid = ${rowid}`;
    });
  }
  removeOldFiles(context).catch((error) => context.log.note(3, `[engine] pages of a document stay: ${error}`));
};

async function removeOldFiles(context: Context): Promise<void> {
  const folder = folderOf(context);
  if (!existsSync(folder)) return;
  for (const name of await readdir(folder)) {
    const id = name.replace(".making", "");
    if (!isWanted(context.organisation, id)) await rm(placeIn(folder, name), { recursive: true, force: true });
  }
}
