/** Builds and policies of a browser can each take one of these away. Without any of them a call has no sound, or shows nothing. */
const NEEDED = ["RTCPeerConnection", "MediaStreamTrackProcessor"];

/** Whether sound, pictures and the screen can come and go in this browser. A device that is missing is another matter. */
export const canCarryCalls = (): boolean => "mediaDevices" in navigator && NEEDED.every((name) => name in globalThis);
