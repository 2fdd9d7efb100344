import { spawn } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";
import type { Size } from "../bridge/geometry.ts";
import type { InputConsent, RemoteOperation } from "../bridge/media.ts";
import type { PlayerLine } from "./inputPlayer.ts";

export interface RemoteInput {
  /** Repeats the input on this display. `picture` is the size of the picture to which positions refer. */
  play(operations: RemoteOperation[], picture: Size): void;
  /** Releases all keys and buttons. */
  letGo(): void;
  /** Releases all keys and buttons and ends the process. */
  end(): void;
}

/**
 * Starts the process that repeats the input of a remote person on this display. The input may contain passwords, so
 * none of it is ever logged. `hear` is told what the person at this desktop says to it, where they are asked.
 */
export function startRemoteInput(hear?: (consent: InputConsent) => void): RemoteInput {
  const player = spawn(process.execPath, [join(import.meta.dirname, "inputPlayer.ts")], {
    stdio: ["pipe", "pipe", "ignore"],
  }).on("error", () => {});
  createInterface({ input: player.stdout }).on("line", (line) => hear?.(line as InputConsent)); // it writes nothing else
  player.stdin.on("error", () => {}); // fails when the process has ended, because there is no display any more
  const tell = (line: PlayerLine) => player.stdin.writable && player.stdin.write(`${JSON.stringify(line)}\n`);
  return {
    play: (operations, picture) => void tell({ operations, picture }),
    letGo: () => void tell({}),
    end: () => player.stdin.end(),
  };
}
