/*
 * Runs the part of a session that both of its windows share. It starts the sound once the room is
 * confirmed to exist, and brings a room push, a window message, a closing attempt and a failed
 * check together in one ending. That ending runs once, lets the caller release its own things
 * first and then leaves the room.
 */
import { onScopeDispose } from "vue";
import type { RemoteSession } from "../../../bridge/callWindows.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { REMOTE_CALLING_TYPE } from "../../../common/codes/remote.ts";
import { holdCallMedia } from "../../lib/callMedia/callMedia.ts";
import { askBeforeClosing } from "../../lib/closing.ts";
import { useWindowMessages } from "../../lib/listening.ts";
import { useUser } from "../../store/modules/User.ts";
import { useRoomNews } from "./roomNews.ts";
import { endRemoteSession, waitBriefly } from "./session.ts";
import { useSound } from "./useSound.ts";

/** The common part of both windows of a session: sound, and every way in which it ends. */
export function useSession({ type, roomId }: RemoteSession<2 | 3>, letGo: () => void | Promise<unknown>) {
  const sound = useSound();
  let isOver = false;

  async function end(closesAfterMs = 0): Promise<void> {
    if (isOver) return;
    isOver = true;
    // Waits for the caller's cleanup for a limited time, so that a hanging one cannot keep the
    // room open.
    await waitBriefly(letGo());
    await endRemoteSession(roomId, closesAfterMs);
  }

  useRoomNews(
    () => roomId,
    ({ eventType }) => void (eventType === 2 && end()),
  );
  useWindowMessages({
    CloseRemote: () => end(),
    // Only a false value ends the session. The message that shows the banner changes nothing.
    showRemoteTip: (isShown) => void (isShown || end()),
  });

  /** Checks whether the session has ended before this window could be told. */
  async function begin(): Promise<void> {
    const { code } = await request("voip/getCurrentRoom", { roomId });
    if (code === 0) await sound.start(type);
    else await end();
  }

  askBeforeClosing(
    () => true,
    () => end(),
    { isKept: true },
  );
  const { userId: me } = useUser().currUserInfo;
  const holder = type === REMOTE_CALLING_TYPE.ASK_CONTROL ? "remote" : "beRemote";
  // The returned function is run when the scope ends, so the hold lasts as long as this window's
  // session.
  if (me) onScopeDispose(holdCallMedia(holder, me, sound.onDeviceLost));
  begin();

  return { sound, end };
}
