import type { Commands } from "./commands/index.ts";
import type { Pushes } from "./pushes.ts";

/** What every engine command answers. Code 0 is success; other codes are the command's own. */
export interface NativeResult<Data = unknown> {
  code: number;
  data: Data;
  /** Why the command was refused, for the user to read. */
  message?: string;
}

/** An engine event as pages get it. `pushSeq` numbers the engine's events of this run. */
export interface NativePush<Name extends keyof Pushes = keyof Pushes> {
  eventName: Name;
  eventData: Pushes[Name];
  pushSeq?: number;
}

/** An event of any name: testing `eventName` tells what `eventData` is. */
export type AnyPush = { [Name in keyof Pushes]: NativePush<Name> }[keyof Pushes];

export type Command = keyof Commands;
export type ArgsOf<Name extends Command> = Commands[Name]["args"];
export type DataOf<Name extends Command> = Commands[Name]["data"];
/** Some commands answer with fields beside the code. */
export type ResultOf<Name extends Command> = NativeResult<DataOf<Name>> &
  (Commands[Name] extends { beside: infer Fields } ? Partial<Fields> : unknown);

/** The engine's library, as the host loads it. Texts are JSON. */
export interface EngineLibrary {
  /** Returns at once. The callback is called exactly once, in whatever order the engine gets done. */
  invoke(command: string, argsText: string | undefined, callback: (answerText: string) => void): void;
  createPusher(): EnginePusher;
  /** Waits for the engine's store to be open. 1 is failure. */
  initKelvoSDK(startRecordText: string): number;
}

export interface EngineEvents {
  kelvoSdkEvent: [eventText: string];
  kelvoVoipVideoEvent: [width: number, height: number, zoom: number, userId: string, imageData: Uint8Array];
  kelvoVoipAudioEvent: [voiceData: Uint8Array];
  /** For the desktop: what would reach the person's phone or mailbox. */
  kelvoNotice: [notice: Notice];
}

export interface Notice {
  title: string;
  text: string;
  /** Where a click on it leads. */
  url?: string;
}

export interface EnginePusher {
  on<Name extends keyof EngineEvents>(name: Name, handler: (...args: EngineEvents[Name]) => void): unknown;
  off<Name extends keyof EngineEvents>(name: Name, handler: (...args: EngineEvents[Name]) => void): unknown;
}
