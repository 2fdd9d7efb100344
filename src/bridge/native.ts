import type { Commands } from "./commands/index.ts";
import type { Pushes } from "./pushes.ts";

/** The answer of every engine command. Code 0 is success; the meaning of other codes depends on the command. */
export interface NativeResult<Data = unknown> {
  code: number;
  data: Data;
  /** Why the command was refused, as a text for the person. */
  message?: string;
}

/** An event of the engine. `pushSeq` counts the events of this run. */
export interface NativePush<Name extends keyof Pushes = keyof Pushes> {
  eventName: Name;
  eventData: Pushes[Name];
  pushSeq?: number;
}

/** An event with any name. Testing `eventName` also tells the type of `eventData`. */
export type AnyPush = { [Name in keyof Pushes]: NativePush<Name> }[keyof Pushes];

export type Command = keyof Commands;
export type ArgsOf<Name extends Command> = Commands[Name]["args"];
export type DataOf<Name extends Command> = Commands[Name]["data"];
/** Some commands answer further fields beside the code. */
export type ResultOf<Name extends Command> = NativeResult<DataOf<Name>> &
  (Commands[Name] extends { beside: infer Fields } ? Partial<Fields> : unknown);

/** The interface between host and engine. Texts are JSON. */
export interface EngineLibrary {
  /** Returns at once. The callback is called exactly once; answers may come in any order. */
  invoke(command: string, argsText: string | undefined, callback: (answerText: string) => void): void;
  createPusher(): EnginePusher;
  /** Waits until the engine's store is open. 1 means failure. */
  initKelvoSDK(startRecordText: string): number;
}

export interface EngineEvents {
  kelvoSdkEvent: [eventText: string];
  kelvoVoipVideoEvent: [width: number, height: number, zoom: number, userId: string, imageData: Uint8Array];
  kelvoVoipAudioEvent: [voiceData: Uint8Array];
  /**
   * A desktop notice in place of a message to the person's phone or mailbox. Without one, nobody needs the one any more
   * that leads to an address.
   */
  kelvoNotice: [notice?: Notice];
}

export interface Notice {
  title: string;
  text: string;
  /** The address that a click on the notice opens. */
  url?: string;
}

export interface EnginePusher {
  on<Name extends keyof EngineEvents>(name: Name, handler: (...args: EngineEvents[Name]) => void): unknown;
  off<Name extends keyof EngineEvents>(name: Name, handler: (...args: EngineEvents[Name]) => void): unknown;
}
