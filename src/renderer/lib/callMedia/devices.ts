import { ipcGetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { DeviceError } from "../../../common/codes/call.ts";
import { hasPicture } from "./frames.ts";

export type Device = "camera" | "microphone";

const CAMERA: MediaTrackConstraints = { width: 640, height: 480, frameRate: 15 };
/** For calls with many people, whose pictures are small on the screen. */
const SMALL_CAMERA: MediaTrackConstraints = { ...CAMERA, width: 320, height: 240 };

const ERRORS = {
  camera: {
    NotFoundError: DeviceError.kCameraMissing,
    NotAllowedError: DeviceError.kCameraRefused,
    NotReadableError: DeviceError.kCameraBusy,
    other: DeviceError.kCameraFailed,
  },
  microphone: {
    NotFoundError: DeviceError.kMicrophoneMissing,
    NotAllowedError: DeviceError.kMicrophoneRefused,
    NotReadableError: DeviceError.kMicrophoneFailed,
    other: DeviceError.kMicrophoneFailed,
  },
};

/** Rejects with a code of `DeviceError`. */
export async function openDevice(device: Device): Promise<MediaStreamTrack> {
  try {
    const wanted = device === "camera" ? { video: CAMERA } : { audio: true };
    const [track] = (await navigator.mediaDevices.getUserMedia(wanted)).getTracks();
    return track!;
  } catch (error) {
    throw await codeOf(device, error);
  }
}

/** Some sound systems do not end the track of an unplugged device: it stays open and silent. */
export async function isPluggedIn(track: MediaStreamTrack): Promise<boolean> {
  const { deviceId } = track.getSettings();
  const found = await navigator.mediaDevices.enumerateDevices();
  // Loudspeakers are ignored, because one may have the same id: "default".
  const isListed = found.some((device) => device.kind === `${track.kind}input` && device.deviceId === deviceId);
  return isListed && track.readyState === "live";
}

export const fitCamera = (camera: MediaStreamTrack, isOneOfMany: boolean) =>
  camera.applyConstraints(isOneOfMany ? SMALL_CAMERA : CAMERA);

async function codeOf(device: Device, error: unknown): Promise<DeviceError> {
  const name = error instanceof DOMException ? error.name : "";
  const codes = ERRORS[device];
  if (name !== "NotFoundError") return name in codes ? codes[name as keyof typeof codes] : codes.other;
  const found = await navigator.mediaDevices.enumerateDevices();
  return found.some(({ kind }) => kind.endsWith("input")) ? codes.NotFoundError : DeviceError.kNoDevice;
}

/**
 * On X11 nobody is asked, because the browser is told to take the first screen. Wayland lets no program take one by
 * itself: when it is asked for a whole screen, the browser leaves the question to the desktop and adds none of its own.
 * It does not wait for the answer, so the track counts from its first picture on.
 */
export async function openScreen(drawMouse: boolean): Promise<MediaStreamTrack> {
  const cursor = drawMouse ? "always" : "never";
  const video = { frameRate: 15, cursor, displaySurface: "monitor" } as MediaTrackConstraints;
  const [track] = (await navigator.mediaDevices.getDisplayMedia({ video })).getVideoTracks();
  track!.contentHint = "detail"; // keeps letters sharp and the size of the picture
  if (!(await hasPicture(track!))) throw DeviceError.kNoScreenGiven;
  return track!;
}

/** By then the window has its usual size again, and the desktop has drawn that. */
const CALM_AFTER_MS = 1000;

/**
 * On Wayland the browser can crash when it lets go of the screen at the moment in which the desktop hands it a picture.
 * Pictures come only while something changes, so it waits until the end of the presentation has been drawn. Nobody is
 * sent any more by then.
 */
export async function closeScreen(track: MediaStreamTrack): Promise<void> {
  track.onended = null;
  const isWayland = await ipcGetGlobalAttr("isWayland").catch(() => false);
  if (isWayland && track.readyState === "live") await new Promise((resolve) => setTimeout(resolve, CALM_AFTER_MS));
  track.stop();
}
