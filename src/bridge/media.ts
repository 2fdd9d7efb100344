import type { Size } from "./geometry.ts";
import type { UserId } from "./ids.ts";

/** The window that holds a room's sound and pictures: call window, controller window, controlled bar. */
export type MediaHolder = "voip" | "remote" | "beRemote";

/** What two windows tell each other before they are connected. */
export type Signal =
  | { kind: "offer" | "answer"; sdp: string }
  /** A way to the other side. */
  | { kind: "candidate"; candidate: string; sdpMid: string | null; sdpMLineIndex: number | null };

/** Positions in pixels of the picture that the other side sends. */
export type RemoteOperation =
  /** 0 move, 1 wheel, 2 and 3 left button down and up, 4 and 5 the middle one, 6 and 7 the right one. */
  | { opType: 0; mouseOp: number; xPos: number; yPos: number; wheelData?: number }
  /** 0 down, 1 up. */
  | { opType: 1; keyOp: 0 | 1; keyCode: number };

/** What the engine has the window do. Each order is answered by "media/done". */
export type MediaOrder =
  /** A paused camera keeps its place: the screen may stand there meanwhile. */
  | { do: "device"; device: "camera" | "microphone"; isOpen: boolean; isPause?: true }
  | { do: "mute"; isMuted: boolean }
  /** 0 to 100. */
  | { do: "speaker"; volume: number }
  /** `calls`: this side makes the offer. */
  | { do: "connect"; connectionId: string; userId: UserId; calls: boolean }
  /** The other side has said it. */
  | { do: "signal"; connectionId: string; signal: Signal }
  | { do: "disconnect"; connectionId: string }
  | { do: "screen"; isOpen: boolean; drawMouse: boolean }
  | { do: "quality"; isLow: boolean }
  /** From window to window: they never pass the organisation's file, nor any log. */
  | { do: "operate"; operations: RemoteOperation[] }
  /** The room is over: everything is let go. */
  | { do: "end" };

export interface MediaPushes {
  /** Only the window that holds the room hears it. */
  "media/order": { holder: MediaHolder; orderId: number; order: MediaOrder };
}

export interface ConnectionReport {
  connectionId: string;
  /** "weak": nothing has been heard for two seconds. "gone": the other side has ended, or is out of reach. */
  state: "good" | "weak" | "gone";
}

/** What the window that holds a room tells the engine. */
export interface MediaCommands {
  /** 0, or why a device cannot be used: see `DeviceError`. */
  "media/done": { args: { orderId: number; code: number }; data: void };
  /** For the other side of the connection. */
  "media/signal": { args: { connectionId: string; signal: Signal }; data: void };
  /** What has changed. */
  "media/report": {
    args: {
      isTalking?: boolean;
      connections?: ConnectionReport[];
      /** False also when the browser has ended the capture by itself. */
      isScreenSent?: boolean;
    };
    data: void;
  };
  /** Input from the other side, for this computer. `picture`: the size in which that person saw the screen. */
  "media/operations": { args: { connectionId: string; operations: RemoteOperation[]; picture: Size }; data: void };
}
