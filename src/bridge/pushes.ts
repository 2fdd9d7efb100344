/** Every event that pages can get, with its payload. A page filters by name. */
export interface Pushes {
  "network/change": { isNetworkReachable: boolean };
  "voip/voipCaptureVideo": {
    code: 0;
    data: { width: number; height: number; userId: string; imageData: Uint8Array; zoom: number };
  };
  "voip/voipCaptureAudio": { code: 0; data: { voiceData: Uint8Array } };
  "voip/memberChange": { code: number; data?: unknown };
  "meeting/onMemberChange": { code: number; data?: unknown };
}
