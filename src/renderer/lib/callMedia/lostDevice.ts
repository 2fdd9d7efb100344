import { toast, toastFailure } from "../appHelper.ts";
import { t } from "../translator.ts";
import type { Device } from "./devices.ts";

/** Tells that a device was unplugged while it was in use. */
export interface LostDevice {
  device: Device;
  /** Another device is used instead. */
  isReplaced: boolean;
}

export function tellLostDevice({ device, isReplaced }: LostDevice): void {
  if (device === "camera") {
    if (isReplaced) toast(t("摄像头已断开，已改用另一个摄像头"));
    else toastFailure(t("摄像头已断开，已关闭视频"));
  } else if (isReplaced) toast(t("麦克风已断开，已改用另一个麦克风"));
  else toastFailure(t("麦克风已断开，对方听不到你。重新连接后请打开麦克风"));
}
