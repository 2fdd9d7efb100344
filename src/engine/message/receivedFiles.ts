import { statSync } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { UserId } from "../../bridge/ids.ts";
import { placeIn } from "../../fileSystem/places.ts";
import type { Context, Handlers } from "../context.ts";
import { stateOf } from "./filePlaces.ts";

/**
 * Notes that this person has received a file. The downloads folder also contains files of other accounts and programs,
 * so each received one is stored with its path, size and time. It may have been moved as soon as it was there.
 */
export function noteReceived({ installation }: Context, owner: UserId, path: string): void {
  const found = statSync(path, { throwIfNoEntry: false });
  if (found) installation.run`INSERT OR REPLACE INTO received_files VALUES (${owner}, ${path}, ${stateOf(found)})`;
}

export const clearing: Handlers<Pick<MessageCommands, "message/removeReceivedFiles">> = {
  "message/removeReceivedFiles": async ({ heldPictures }, context) => {
    const { installation, dataDir, me, log } = context;
    const files = installation.rows<{ path: string; state: string }>`
      SELECT path, state FROM received_files WHERE owner = ${me}`;
    const left: string[] = [];
    for (const { path, state } of files) {
      try {
        const found = await stat(path).catch(ignoreMissing);
        if (found && stateOf(found) !== state) {
          left.push(path);
          continue;
        }
        await rm(path, { force: true });
        installation.run`DELETE FROM received_files WHERE owner = ${me} AND path = ${path}`;
      } catch (error) {
        log.note(3, `[engine] a file of the person who leaves: ${error}`);
        left.push(path);
      }
    }
    // Files that were only loaded for display, and pictures that were put into the text box.
    const pasted = await pastedPictures(context, heldPictures);
    for (const path of [placeIn(dataDir, "people", me), ...pasted]) {
      await rm(path, { recursive: true, force: true }).catch((error) => {
        log.note(3, `[engine] pictures of the person who leaves: ${error}`);
        left.push(path);
      });
    }
    return { left };
  },
};

/** Those that neither a draft nor a message needs that was not sent yet. Nobody knows any more who has pasted them. */
async function pastedPictures({ dataDir, organisation }: Context, held: readonly string[]): Promise<string[]> {
  const folder = placeIn(dataDir, "screen_shot");
  const names = await readdir(folder).catch(ignoreMissing);
  const unsent = organisation.rows<{ content: string }>`
    SELECT content FROM messages WHERE state <> 'sent' AND instr(content, ${folder})`;
  return (names ?? [])
    .filter((name) => !held.includes(name))
    .map((name) => placeIn(folder, name))
    .filter((path) => !unsent.some(({ content }) => content.includes(path)));
}

function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== "ENOENT" && error.code !== "ENOTDIR") throw error;
}
