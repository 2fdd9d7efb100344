/*
 * Keeps the collected pictures of each person in a table and answers the page's requests to list,
 * add and delete them; requests about packages are passed on to the package functions. Whether
 * `isCustomer` is present in a request, not its value, selects the collected pictures. An upload
 * is hashed, checked against the person's list, stored as a file and only then entered in the
 * table, and the answer is the whole new list.
 */
import { basename } from "node:path";
import type { Sticker, StickerCommands } from "../../bridge/commands/stickers.ts";
import type { UserId } from "../../bridge/ids.ts";
import { StickerRefusal } from "../../common/codes/message.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { contentHash, upload } from "./files.ts";
import { packageAt, packageCount } from "./stickerPackages.ts";

/**
 * The unique pair lets two people collect the same picture, but one person only once.
 * AUTOINCREMENT never gives out an id again, so a late request to delete cannot hit a newer
 * sticker, and a higher id means a later one.
 */
export const stickerTable = `
  CREATE TABLE stickers (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    owner TEXT NOT NULL REFERENCES people,
    file TEXT NOT NULL REFERENCES files,
    hash TEXT NOT NULL,
    width INTEGER NOT NULL,
    height INTEGER NOT NULL,
    UNIQUE (owner, hash)
  ) STRICT;`;

/**
 * Limit for one person: with 299 pictures another is accepted, with 300 it is refused.
 */
const MOST = 300;

/** Commands for stickers: pictures that somebody has collected, and packages for everybody. */
export const stickers: Handlers<StickerCommands> = {
  "conversation/getEmotion": (asked, { organisation, me }) =>
    "isCustomer" in asked
      ? { groupId: "", groupIconUrl: "", emotions: collected(organisation, me) }
      : packageAt(organisation, asked.pageIndex),

  "conversation/editEmotion": async (asked, context) => {
    const { organisation, me } = context;
    if (asked.action === "delete") {
      // The owner is part of the condition, so the id of somebody else's sticker deletes nothing.
      // The answer is the same when no row matches.
      organisation.commit(
        (change) => change.run`
          DELETE FROM stickers WHERE owner = ${me} AND id = CAST(${asked.collectionId} AS INTEGER)`,
      );
      return {};
    }
    const { path, width, height } = asked;
    // The hash depends on the content, so a copy under another file name counts as the same
    // picture.
    const hash = await contentHash(path);
    const refuse = (result: number) => new Refusal(FAILED, "", { result });
    const isKnown = (reader: Reader) => reader.row`SELECT 1 FROM stickers WHERE owner = ${me} AND hash = ${hash}`;
    // Both checks come before the upload, so a picture refused here is not stored first.
    if (isKnown(organisation)) throw refuse(StickerRefusal.isThere);
    if (collected(organisation, me).length >= MOST) throw refuse(StickerRefusal.full);
    const file = await upload(context, path, basename(path));
    // The check is repeated because the upload was awaited. Without it, the unique pair would make
    // the insert fail with a database error in place of the refusal that the page understands.
    organisation.commit((change) => {
      // Another window may have added the same picture meanwhile.
      if (isKnown(change)) throw refuse(StickerRefusal.isThere);
      change.run`
        INSERT INTO stickers (owner, file, hash, width, height) VALUES (${me}, ${file.id}, ${hash}, ${width}, ${height})`;
    });
    return { emotions: collected(organisation, me) };
  },

  "conversation/downloadEmotion": (_, { organisation }) => ({ result: packageCount(organisation) }),
};

/**
 * Newest first. One file serves as picture and cover, and the id is given as text, which deletion
 * casts back to a number.
 */
function collected(organisation: Reader, owner: UserId): Sticker[] {
  return organisation.rows<Sticker>`
    SELECT file AS emoUrl, file AS coverUrl, file AS fileId, CAST(id AS TEXT) AS collectionId, '' AS desc, width, height
    FROM stickers WHERE owner = ${owner} ORDER BY id DESC`;
}
