import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { UserId } from "../../bridge/ids.ts";
import type { MessageContent, PictureContent, TextItem } from "../../bridge/message.ts";
import { ContentType } from "../../common/codes/message.ts";
import { placeIn } from "../../fileSystem/places.ts";
import { speakerNamed } from "../conversation/sampleTalk.ts";
import type { Writer } from "../data/database.ts";
import { drawPicture } from "./drawing.ts";
import { addFile } from "./files.ts";
import { addVoice } from "./voices.ts";

const SPECIAL = /(@[a-z0]\b|\[[\p{L}\d]+\])/u;

/** Makes a sample message from a line of text. "@a", "@b" and so on stand for `people`. */
export function contentWritten(organisation: Writer, line: string, people: readonly UserId[]): MessageContent {
  if (!line.startsWith("!")) return { contentType: ContentType.TEXT, richMessage: itemsOf(line, people) };
  const [, kind, rest = ""] = /^!(\w+) (.+)$/.exec(line) ?? [];
  const parts = rest.split("|");
  switch (kind) {
    case "picture":
      return pictureNamed(organisation, rest);
    case "voice": {
      const { fileId, voiceTime } = addVoice(organisation, rest);
      return { contentType: ContentType.VOICE, voiceTime, url: fileId, fileId };
    }
    case "video":
      return videoNamed(organisation, parts);
    case "file":
    case "expired":
    case "preview": {
      const [, name = "", size = "0"] = /^(.+) (\d+)$/.exec(rest) ?? [];
      const fileId = fileNamed(organisation, name, () => Buffer.alloc(Number(size), `${name}\n`));
      if (kind === "expired") organisation.run`DELETE FROM file_parts WHERE file = ${fileId}`;
      return {
        contentType: ContentType.FILE,
        fileId,
        url: fileId,
        name,
        path: "",
        size: Number(size),
        fileState: 0,
        isFileExpired: kind === "expired",
        onlyOnlinePreview: kind === "preview",
        canOnlinePreview: kind === "preview",
      };
    }
    case "link": {
      const [title = "", description = "", url = ""] = parts;
      return { contentType: ContentType.LINK, title, description, url, previewImageUrl: "" };
    }
    case "location": {
      const [title = "", address = "", latitude, longitude] = parts;
      return {
        contentType: ContentType.LOCATION,
        title,
        address,
        latitude: Number(latitude),
        longitude: Number(longitude),
        zoom: 15,
      };
    }
    case "contact":
      return contactCardOf(organisation, people[speakerNamed(rest)]!);
    case "authorisation": {
      const [tipsType = "", tipsTitle = ""] = parts;
      return { contentType: ContentType.kContentCloudServiceOpenTips, tipsType, tipsTitle };
    }
    case "redPacket":
      return { contentType: ContentType.kRedPacket, controlContent: rest };
    default:
      throw new Error(`Nobody can send "${line}"`);
  }
}

function itemsOf(line: string, people: readonly UserId[]): TextItem[] {
  return line
    .split(SPECIAL)
    .filter(Boolean)
    .map((part): TextItem => {
      if (part === "@0") return { atUserId: "0" as UserId };
      if (/^@[a-z]$/.test(part)) return { atUserId: people[speakerNamed(part[1]!)] ?? people[0]! };
      return /^\[.+\]$/.test(part) ? { emotion: part } : { text: part };
    });
}

function contactCardOf(organisation: Writer, vid: UserId): MessageContent {
  const shown = organisation.row<{
    name: string;
    englishName: string;
    corpName: string;
    job: string;
    imageUrl: string;
  }>`
    SELECT people.name, english_name AS englishName, short_name AS corpName, position AS job, avatar AS imageUrl
    FROM people JOIN companies ON companies.id = company WHERE people.id = ${vid}`!;
  return { contentType: ContentType.PersonalCard, vid, ...shown, isExternal: false };
}

export function pictureNamed(organisation: Writer, size: string): PictureContent {
  const [, width = "0", height = "0", title = ""] = /^(\d+)x(\d+) (.+)$/.exec(size) ?? [];
  const name = `${title}.png`;
  const url = fileNamed(organisation, name, () => drawPicture(title, Number(width), Number(height)));
  return {
    contentType: ContentType.IMAGE,
    url,
    path: "",
    name,
    size: sizeOf(organisation, url),
    width: Number(width),
    height: Number(height),
  };
}

const VIDEOS = join(import.meta.dirname, "videos");

/** A sample video, which `scripts/drawVideos.ts` has made. */
function videoNamed(organisation: Writer, [video = "", title = "", size = "", seconds = ""]: string[]): MessageContent {
  const [width = 0, height = 0] = size.split("x").map(Number);
  const read = (ending: string) => () => readFileSync(placeIn(VIDEOS, `${video}.${ending}`));
  const videoId = fileNamed(organisation, `${title}.webm`, read("webm"));
  return {
    contentType: ContentType.VIDEO,
    videoId,
    url: videoId,
    previewImgUrl: fileNamed(organisation, `${title}.webp`, read("webp")),
    name: `${title}.webm`,
    path: "",
    videoDuration: Number(seconds),
    videoWidth: width,
    videoHeight: height,
    size: sizeOf(organisation, videoId),
  };
}

const sizeOf = (organisation: Writer, file: string): number =>
  organisation.row<{ size: number }>`SELECT size FROM files WHERE id = ${file}`!.size;

/** Stores a file once, even if it is sent several times. */
function fileNamed(organisation: Writer, name: string, make: () => Uint8Array): string {
  const known = organisation.row<{ id: string }>`SELECT id FROM files WHERE name = ${name}`;
  return known?.id ?? addFile(organisation, name, make());
}
