import type { MessageContent } from "../../bridge/message.ts";
import type { Context } from "../context.ts";
import type { RoomId } from "../conversation/rooms.ts";
import type { Reader } from "../data/database.ts";
import type { Installation } from "../data/installation.ts";
import { forget, recall } from "../profile/facts.ts";
import { needsUpload } from "./uploading.ts";

/*
 * The client notes the paths of all files that people send from this machine, by conversation. A message names its file
 * in the organisation's file, which other programs can write too. So only a noted file is read when a message is sent
 * again, or when its file is opened or copied. Otherwise somebody could add a message that names any file of its reader.
 */

function pathsIn(content: MessageContent): string[] {
  if (!needsUpload(content)) return [];
  return "previewImgUrl" in content ? [content.path, content.previewImgUrl] : [content.path];
}

export function noteOutgoing({ installation }: Pick<Context, "installation">, room: RoomId, content: MessageContent) {
  for (const path of pathsIn(content)) note(installation, room, path);
}

export function isFromHere({ installation }: Context, room: RoomId, content: MessageContent): boolean {
  return pathsIn(content).every((path) => isNoted(installation, room, path));
}

/** Of files that were sent before conversations were noted, the room is empty. */
export const isNoted = (installation: Reader, room: RoomId, path: string): boolean =>
  installation.row`SELECT 1 FROM outgoing_files WHERE room IN ('', ${room}) AND path = ${path}` !== undefined;

/**
 * At the first start of a version that notes these files: lets people send again what had failed before. Whatever stands
 * in the organisation's file, the client has to start.
 */
export function noteEarlierFiles({ installation, organisation }: Pick<Context, "installation" | "organisation">): void {
  if (!recall(installation, "hasUnnotedFiles")) return;
  const named = organisation.rows<{ room: RoomId; path: string }>`
    SELECT room, field.value AS path
    FROM messages, json_each(iif(json_valid(content), content, '{}')) AS field
    WHERE state <> 'sent' AND field.key IN ('path', 'previewImgUrl') AND field.type = 'text'`;
  for (const { room, path } of named) note(installation, room, path);
  forget(installation, "hasUnnotedFiles");
}

const note = (installation: Installation, room: RoomId, path: string) =>
  installation.run`INSERT OR IGNORE INTO outgoing_files VALUES (${room}, ${path})`;
