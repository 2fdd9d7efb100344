/*
 * Checks which `DeviceError` code `openDevice` rejects with when the browser refuses a device.
 * Each row gives the name of the failure and the kinds of devices that are listed; the list
 * matters only for `NotFoundError`, where it separates one missing kind from no input device at
 * all.
 */
import { afterEach, expect, test, vi } from "vitest";
import { DeviceError } from "../../../common/codes/call.ts";
import { openDevice } from "./devices.ts";

afterEach(() => vi.unstubAllGlobals());

/**
 * The name is the second argument. It must be a real `DOMException`, since other errors get the
 * device's general code.
 */
const failure = (name: string) => new DOMException("", name);

test.each([
  ["camera", "NotFoundError", ["audioinput"], DeviceError.kCameraMissing],
  ["camera", "NotAllowedError", ["videoinput"], DeviceError.kCameraRefused],
  ["camera", "NotReadableError", ["videoinput"], DeviceError.kCameraBusy],
  ["camera", "AbortError", ["videoinput"], DeviceError.kCameraFailed],
  ["microphone", "NotFoundError", ["videoinput"], DeviceError.kMicrophoneMissing],
  ["microphone", "NotAllowedError", ["audioinput"], DeviceError.kMicrophoneRefused],
  ["microphone", "NotReadableError", ["audioinput"], DeviceError.kMicrophoneFailed],
  // a loudspeaker does not replace a microphone
  ["microphone", "NotFoundError", ["audiooutput"], DeviceError.kNoDevice],
  ["camera", "NotFoundError", [], DeviceError.kNoDevice],
] as const)("a %s that fails with %s while there is %j", async (device, name, kinds, code) => {
  const mediaDevices = {
    getUserMedia: () => Promise.reject(failure(name)),
    enumerateDevices: async () => kinds.map((kind) => ({ kind })),
  };
  vi.stubGlobal("navigator", { mediaDevices });
  await expect(openDevice(device)).rejects.toBe(code);
});
