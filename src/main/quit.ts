import type { EngineLibrary } from "../bridge/native.ts";
import { inTime } from "../common/inTime.ts";
import { withdrawEveryNotice } from "../shell/desktopNotices.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { Instance } from "./instance.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { sharedObject } from "./sharedObject.ts";

/** How long the engine, the settings and the windows may take to finish before the client ends without them. */
const ANSWER_WITHIN_MS = 3000;
const LOOKS_EVERY_MS = 50;
/** A desktop that is slow to remove notices must not hold up the end. */
const NOTICES_GONE_WITHIN_MS = 500;

interface Surroundings {
  engine: EngineLibrary;
  shell: Shell;
  instance: Instance;
  settings: HostSettings;
  /** Windows in which something goes on that somebody has begun, such as forwarding to several chats. */
  finishing: ReadonlySet<ShellWindow>;
}

/** Waits for what somebody has begun, but not for long: one of these windows may hang, or ask something. */
export async function untilFinished(finishing: ReadonlySet<ShellWindow>): Promise<void> {
  const latest = performance.now() + ANSWER_WITHIN_MS;
  while (finishing.size > 0 && performance.now() < latest)
    await new Promise((resolve) => setTimeout(resolve, LOOKS_EVERY_MS));
}

/**
 * Ends the client. The returned function can be called several times, for example by a closing window and by a signal.
 */
export function createQuit({ engine, shell, instance, settings, finishing }: Surroundings): () => void {
  const answered = (command: string, argsText?: string) =>
    inTime(new Promise((resolve) => engine.invoke(command, argsText, resolve)), ANSWER_WITHIN_MS);

  async function quit(): Promise<void> {
    instance.takeNoMoreStarts();
    const roomId = sharedObject.remoteRoomId || sharedObject.voipRoomId;
    if (roomId) await answered("voip/closeVoipRoom", JSON.stringify({ roomId, reason: 1 }));
    sharedObject.mainWindow?.hide();
    await untilFinished(finishing);
    await Promise.all([
      inTime(settings.settled(), ANSWER_WITHIN_MS),
      inTime(withdrawEveryNotice(), NOTICES_GONE_WITHIN_MS),
    ]);
    // Web pages go on asking the organisation's sites until they are closed. After the engine anybody could answer them.
    await shell.quit();
    engine.invoke("application/releaseLibrary", undefined, () => {});
    await answered("application/terminate");
    instance.release();
    process.exit();
  }

  let quitting: Promise<void> | undefined;
  return () => {
    quitting ??= quit();
  };
}
