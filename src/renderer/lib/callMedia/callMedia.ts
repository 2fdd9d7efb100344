import type { UserId } from "../../../bridge/ids.ts";
import { deliver, onPush, type PushListener, removePushListener, request } from "../../../bridge/ipcBridge.ts";
import type { MediaHolder } from "../../../bridge/media.ts";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { ipcWriteLog } from "../log.ts";
import type { LostDevice } from "./lostDevice.ts";
import { RoomMedia } from "./roomMedia.ts";

const FAILED = 1;

/**
 * Carries out the engine's orders for sound and pictures in this window. The page gets pictures as the push
 * "voip/voipCaptureVideo", its own under the id `me`, and hears of unplugged devices by `lost`. Answers the function
 * that ends it.
 */
export function holdCallMedia(holder: MediaHolder, me: UserId, lost: (loss: LostDevice) => void): () => void {
  const media = new RoomMedia({
    showsOwn: holder === "voip",
    show: (picture, userId = me) =>
      deliver({ eventName: "voip/voipCaptureVideo", eventData: { code: 0, data: { ...picture, userId, zoom: 1 } } }),
    signal: (connectionId, signal) => void request("media/signal", { connectionId, signal }),
    report: (report) => void request("media/report", report),
    input: (connectionId, input) => void request("media/operations", { connectionId, ...input }),
    lost,
  });

  const hear: PushListener = async ({ eventName, eventData }) => {
    if (eventName !== "media/order" || eventData.holder !== holder) return;
    const { orderId, order } = eventData;
    const code = await media.carryOut(order).then(
      () => 0,
      (reason) => {
        if (typeof reason === "number") return reason;
        // the order itself is not logged, because it may hold what somebody types
        ipcWriteLog(`[media] ${order.do} failed: ${reason}`);
        return FAILED;
      },
    );
    request("media/done", { orderId, code });
  };
  onPush(hear);
  ipcSend("holdMedia", holder);

  return () => {
    removePushListener(hear);
    media.end();
  };
}
