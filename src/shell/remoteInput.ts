import { spawn } from "node:child_process";
import { join } from "node:path";
import type { Size } from "../bridge/geometry.ts";
import type { RemoteOperation } from "../bridge/media.ts";
import type { PlayerLine } from "./inputPlayer.ts";

export interface RemoteInput {
  /** `picture`: in which the positions count. */
  play(operations: RemoteOperation[], picture: Size): void;
  /** Nothing is held down any longer. */
  letGo(): void;
  /** The same, and nothing more is played. */
  end(): void;
}

/** What somebody does from afar, on the display of this client. Typed words are in it: nothing of it is ever logged. */
export function startRemoteInput(): RemoteInput {
  const player = spawn(process.execPath, [join(import.meta.dirname, "inputPlayer.ts")], {
    stdio: ["pipe", "ignore", "ignore"],
  }).on("error", () => {});
  player.stdin.on("error", () => {}); // it has ended: there is no display any more
  const tell = (line: PlayerLine) => player.stdin.writable && player.stdin.write(`${JSON.stringify(line)}\n`);
  return {
    play: (operations, picture) => void tell({ operations, picture }),
    letGo: () => void tell({}),
    end: () => player.stdin.end(),
  };
}
