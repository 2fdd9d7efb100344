/*
 * Takes in files for the pages of applications and hands them out again by id. `keepMedia` checks
 * and uploads a file, then lists its id in `web_media`; `fetchMedia` looks the id up through that
 * list and returns a local path. The list decides what can be fetched, so an id that is merely in
 * `files` is refused.
 */
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { MB } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { hasContent } from "../../fileSystem/places.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { conclude } from "../message/fileCheck.ts";
import { cachePlace, download, type StoredFile, upload } from "../message/files.ts";

const LARGEST_MB = 20;

/** Files that pages of applications may load by their id. Files of messages are not among them. */
export const mediaTable = `
  CREATE TABLE web_media (file TEXT PRIMARY KEY REFERENCES files) STRICT, WITHOUT ROWID;`;

export async function keepMedia(context: Context, path: string): Promise<string> {
  // A path that cannot be read becomes undefined and ends in the same refusal as a folder or an
  // empty file.
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile() || found.size === 0) throw new Refusal(FAILED);
  // Exactly 20 MB still passes.
  if (found.size > LARGEST_MB * MB) {
    throw new Refusal(FAILED, i18n.t("最大可发送文件大小{a}", { a: `${LARGEST_MB}MB` }));
  }
  const { id } = await upload(context, path, basename(path), {
    accept: (findings) => conclude(context, { findings, messageId: "", isSend: 1, isAccepted: false }),
  });
  // Follows the upload, which yields the id. If the upload throws, nothing is listed.
  context.organisation.commit((change) => change.run`INSERT INTO web_media (file) VALUES (${id})`);
  return id;
}

/** Copies the file to this machine and returns its path. */
export async function fetchMedia(context: Context, id: string): Promise<string> {
  const stored = mediaNamed(context.organisation, id);
  if (!stored) throw new Refusal(FAILED);
  const place = cachePlace(context, stored);
  // A copy that already has content is used again without a download.
  return hasContent(place) ? place : download(context, stored, place);
}

export function mediaNamed(organisation: Reader, id: string): StoredFile | undefined {
  return organisation.row<StoredFile>`SELECT id, name, size FROM web_media JOIN files ON id = file WHERE id = ${id}`;
}
