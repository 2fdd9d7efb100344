import { readdirSync, readFileSync } from "node:fs";
import { join, parse } from "node:path";
import type { Sticker } from "../../bridge/commands/stickers.ts";
import type { MessageContent } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { placeIn } from "../../fileSystem/places.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader, Writer } from "../data/database.ts";
import { addFile } from "./files.ts";

/** The first sticker of a package is its icon. */
export const packagedStickerTable = `
  CREATE TABLE packaged_stickers (
    package TEXT NOT NULL,
    place INTEGER NOT NULL,
    picture TEXT NOT NULL UNIQUE REFERENCES files,
    cover TEXT NOT NULL REFERENCES files,
    words TEXT NOT NULL,
    width INTEGER NOT NULL,
    height INTEGER NOT NULL,
    PRIMARY KEY (package, place)
  ) STRICT, WITHOUT ROWID;`;

const DRAWN = join(import.meta.dirname, "stickers");
const DRAWN_SIDE = 240;

/**
 * Adds the sample package, which `scripts/drawStickers.ts` has drawn. File names contain position and words of each
 * sticker.
 */
export function addSamplePackage(organisation: Writer): void {
  for (const file of readdirSync(DRAWN).filter((name) => name.endsWith(".gif"))) {
    const { name } = parse(file);
    const [place = "", words = ""] = name.split("-");
    const [picture, cover] = [file, `${name}.png`].map((file) =>
      addFile(organisation, file, readFileSync(placeIn(DRAWN, file))),
    );
    organisation.run`
      INSERT INTO packaged_stickers (package, place, picture, cover, words, width, height)
      VALUES ('xiaohe', ${Number(place)}, ${picture!}, ${cover!}, ${words}, ${DRAWN_SIDE}, ${DRAWN_SIDE})`;
  }
}

const packages = (organisation: Reader) =>
  organisation.rows<{ id: string; icon: string }>`
    SELECT package AS id, cover AS icon, min(place) FROM packaged_stickers GROUP BY package ORDER BY package`;

export const packageCount = (organisation: Reader): number => packages(organisation).length;

export function packageAt(organisation: Reader, index: number) {
  const found = packages(organisation)[index];
  if (!found) throw new Refusal(FAILED);
  const emotions = organisation.rows<Sticker>`
    SELECT picture AS emoUrl, cover AS coverUrl, picture AS fileId, CAST(place AS TEXT) AS collectionId, words AS desc,
      width, height
    FROM packaged_stickers WHERE package = ${found.id} ORDER BY place`;
  return { groupId: found.id, groupIconUrl: found.icon, emotions };
}

/** Adds the words of a sticker, for lists of conversations and screen readers. */
export function withWords(organisation: Reader, content: MessageContent): MessageContent {
  if (content.contentType !== ContentType.EMOTION || !content.emotionGroupId) return content;
  const known = organisation.row<{ words: string }>`
    SELECT words FROM packaged_stickers WHERE picture = ${content.emotionUrl}`;
  return { ...content, emotionDescription: known?.words ?? "" };
}
