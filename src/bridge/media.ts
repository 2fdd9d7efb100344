import type { Size } from "./geometry.ts";
import type { UserId } from "./ids.ts";

/**
 * The window that holds a room's sound and pictures: call window, controlling window, or bar on the controlled
 * computer.
 */
export type MediaHolder = "voip" | "remote" | "beRemote";

/** Messages by which two windows agree on a connection. */
export type Signal =
  | { kind: "offer" | "answer"; sdp: string }
  /** A network address of the other side. */
  | { kind: "candidate"; candidate: string; sdpMid: string | null; sdpMLineIndex: number | null };

/** Whether the person at a desktop lets a remote one use pointer and keys there. Only some desktops ask them. */
export type InputConsent = "asked" | "given" | "refused";

/** Mouse and key events of remote help. Positions are pixels of the picture that the other side sends. */
export type RemoteOperation =
  /** 0 move, 1 wheel, 2 and 3 left button down and up, 4 and 5 middle button, 6 and 7 right button. */
  | { opType: 0; mouseOp: number; xPos: number; yPos: number; wheelData?: number }
  /** `keyOp`: 0 down, 1 up. */
  | { opType: 1; keyOp: 0 | 1; keyCode: number };

/** Orders of the engine to the window. Each is answered by "media/done". */
export type MediaOrder =
  /** A paused camera keeps its place in the connection, so that the screen can be sent there. */
  | { do: "device"; device: "camera" | "microphone"; isOpen: boolean; isPause?: true }
  | { do: "mute"; isMuted: boolean }
  /** 0 to 100. */
  | { do: "speaker"; volume: number }
  /** `calls`: this side makes the offer. */
  | { do: "connect"; connectionId: string; userId: UserId; calls: boolean }
  /** A message from the other side. */
  | { do: "signal"; connectionId: string; signal: Signal }
  | { do: "disconnect"; connectionId: string }
  | { do: "screen"; isOpen: boolean; drawMouse: boolean }
  | { do: "quality"; isLow: boolean }
  /** Sent directly from window to window, so that nothing typed is stored in the organisation's file or a log. */
  | { do: "operate"; operations: RemoteOperation[] }
  /** The room is closed: the window releases everything. */
  | { do: "end" };

export interface MediaPushes {
  /** Only meant for the window that holds the room. */
  "media/order": { holder: MediaHolder; orderId: number; order: MediaOrder };
}

export interface ConnectionReport {
  connectionId: string;
  /** "weak": nothing has arrived for two seconds. "gone": the other side has ended or cannot be reached. */
  state: "good" | "weak" | "gone";
}

/** Messages to the engine from the window that holds a room. */
export interface MediaCommands {
  /** 0, or why a device cannot be used: see `DeviceError`. */
  "media/done": { args: { orderId: number; code: number }; data: void };
  /** To be passed on to the other side of the connection. */
  "media/signal": { args: { connectionId: string; signal: Signal }; data: void };
  /** Reports changes only. */
  "media/report": {
    args: {
      isTalking?: boolean;
      connections?: ConnectionReport[];
      /** Also false when the browser has ended the capture by itself. */
      isScreenSent?: boolean;
      /** In remote help: the desktop of this computer lets the other person look, but not use it. */
      isOnlyShown?: true;
    };
    data: void;
  };
  /** Input that the other side sends for this computer. `picture` is the size in which that person sees the screen. */
  "media/operations": { args: { connectionId: string; operations: RemoteOperation[]; picture: Size }; data: void };
}
