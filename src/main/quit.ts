import type { EngineLibrary } from "../bridge/native.ts";
import { inTime } from "../common/inTime.ts";
import { withdrawEveryNotice } from "../shell/desktopNotices.ts";
import type { Shell } from "../shell/types.ts";
import type { Instance } from "./instance.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { sharedObject } from "./sharedObject.ts";

/** How long the engine and the settings may take to finish before the client ends without them. */
const ANSWER_WITHIN_MS = 3000;
/** A desktop that is slow to remove notices must not hold up the end. */
const NOTICES_GONE_WITHIN_MS = 500;

interface Surroundings {
  engine: EngineLibrary;
  shell: Shell;
  instance: Instance;
  settings: HostSettings;
}

/**
 * Ends the client. The returned function can be called several times, for example by a closing window and by a signal.
 */
export function createQuit({ engine, shell, instance, settings }: Surroundings): () => void {
  const answered = (command: string, argsText?: string) =>
    inTime(new Promise((resolve) => engine.invoke(command, argsText, resolve)), ANSWER_WITHIN_MS);

  async function quit(): Promise<void> {
    instance.takeNoMoreStarts();
    const roomId = sharedObject.remoteRoomId || sharedObject.voipRoomId;
    if (roomId) await answered("voip/closeVoipRoom", JSON.stringify({ roomId, reason: 1 }));
    sharedObject.mainWindow?.hide();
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
