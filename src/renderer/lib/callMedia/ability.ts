/** Browser features that a call needs. Some builds and policies of a browser lack them. */
const NEEDED = ["RTCPeerConnection", "MediaStreamTrackProcessor"];

/** Whether this browser can send and show sound, pictures and the screen. Missing devices do not matter here. */
export const canCarryCalls = (): boolean => "mediaDevices" in navigator && NEEDED.every((name) => name in globalThis);
