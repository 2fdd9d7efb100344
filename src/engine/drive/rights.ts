import type { CaboraAuth } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader, Writer } from "../data/database.ts";

const OWN = "own.";

export const ownSpaceOf = (person: UserId): string => OWN + person;

export const LEVEL = { unknown: 0, download: 1, edit: 2, manage: 3, look: 4, none: 255 } as const;

/**
 * What somebody may do with a place in the drive or a document: the highest level that they or one of their departments
 * have there, or in any folder above, or that a message has brought them (`messageRights.ts`). An id or address alone
 * gives no access.
 */
export function levelAt(organisation: Reader, person: UserId, place: string): CaboraAuth {
  const { isOwn, rank } = organisation.row<{ isOwn: number; rank: number | null }>`
    WITH RECURSIVE way (place) AS (
      SELECT ${place}
      UNION SELECT coalesce(drive_items.parent, documents.home) FROM way
        LEFT JOIN drive_items ON drive_items.id = way.place LEFT JOIN documents ON documents.id = way.place
        WHERE coalesce(drive_items.parent, documents.home) IS NOT NULL
    ), units (id) AS (
      SELECT department FROM members WHERE person = ${person}
      UNION SELECT parent FROM units JOIN departments USING (id) WHERE parent IS NOT NULL
    )
    SELECT ${ownSpaceOf(person)} IN (SELECT place FROM way) AS isOwn,
      (SELECT max(level % 4) FROM (
        SELECT level FROM way CROSS JOIN drive_rights USING (place)
          WHERE holder = ${person} OR holder IN (SELECT CAST(id AS TEXT) FROM units)
        UNION ALL SELECT level FROM way CROSS JOIN message_rights USING (place)
          CROSS JOIN messages ON messages.id = message
          CROSS JOIN seats ON seats.person = ${person} AND seats.room = messages.room
          WHERE revoked = 0 AND reader IN ('', ${person}) AND number > after AND number <= until
      )) AS rank`!;
  if (isOwn) return LEVEL.manage;
  return rank === null ? LEVEL.none : levelOfRank(rank);
}

/** Size in bytes of one space and of the whole drive. */
export const CAPACITY = { space: 100 * 2 ** 30, organisation: 10 * 2 ** 40 };

/** The level `look` has the highest number and the fewest rights. Modulo four the numbers rise with the rights. */
export const isHigher = (one: CaboraAuth, other: CaboraAuth): boolean => one % 4 > other % 4;
export const levelOfRank = (rank: number) => (rank || LEVEL.look) as CaboraAuth;

export const mayLook = (level: CaboraAuth): boolean => level !== LEVEL.none;
export const mayDownload = (level: CaboraAuth): boolean => mayEdit(level) || level === LEVEL.download;
export const mayEdit = (level: CaboraAuth): boolean => level === LEVEL.edit || level === LEVEL.manage;

/** Gives somebody a level, unless they have a higher one already. */
export function grant(change: Writer, place: string, holder: string, level: CaboraAuth): void {
  change.run`
    INSERT INTO drive_rights (place, holder, level) VALUES (${place}, ${holder}, ${level})
    ON CONFLICT DO UPDATE SET level = excluded.level WHERE excluded.level % 4 > level % 4`;
}

/**
 * Returns the folder and its space. Fails in the same way for unknown folders and for those without access, so that
 * nobody can find out ids.
 */
export function folderFor(
  organisation: Reader,
  person: UserId,
  folder: string,
  may: (level: CaboraAuth) => boolean,
): string {
  const space = spaceWith(organisation, folder);
  const level = space ? levelAt(organisation, person, folder) : LEVEL.none;
  if (!space || !mayLook(level)) throw new Refusal(FAILED, i18n.t("文件夹不存在"));
  if (!may(level)) throw new Refusal(FAILED, i18n.t("没有编辑权限"));
  return space;
}

function spaceWith(organisation: Reader, folder: string): string | undefined {
  const owner = folder.startsWith(OWN) ? folder.slice(OWN.length) : "";
  return organisation.row<{ space: string }>`
    SELECT space FROM drive_items WHERE id = ${folder} AND kind = 'folder'
    UNION ALL SELECT id FROM drive_spaces WHERE id = ${folder}
    UNION ALL SELECT ${folder} FROM people WHERE id = ${owner}`?.space;
}
