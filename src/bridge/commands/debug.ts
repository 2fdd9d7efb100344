import type { EngineEvents, Notice } from "../native.ts";
import type { DepartmentId } from "../people.ts";

export interface LogEntry {
  /** From 0 (normal) to 4 (error). */
  level: number;
  msg: string;
}

export interface DebugCommands {
  "debug/writeLog": { args: { logs: LogEntry[] }; data: void };
  "debug/OpenDebugMode": { args: { open_debug: boolean }; data: void };
  "debug/setDeviceType": { args: { deviceType: "linux" | "mac" | "win" }; data: void };
  "debug/reportQzLocalPerformance": {
    args: { report_key: string; report_value: number | string; report_info: string };
    data: void;
  };

  // Commands for tests. They are unknown unless the program was started with --trial.

  /** Pushes an event to this client, or to every client of the organisation. */
  "debug/pushEvent": { args: { eventName: string; eventData: unknown; toAll?: boolean }; data: void };
  /** Emits a frame event of a call; bytes are given as numbers. */
  "debug/pushFrame": {
    args: { event: Exclude<keyof EngineEvents, "kelvoSdkEvent" | "kelvoNotice">; args: (number | string | number[])[] };
    data: void;
  };
  /**
   * Delays the next answers of a command, gives them a code, or drops them. Without `times` this holds until it is
   * changed.
   */
  "debug/disturb": {
    args: { command: string; delayMs?: number; code?: number; data?: unknown; silent?: boolean; times?: number };
    data: void;
  };
  /**
   * From now on each answer of the engine comes late by a random time of up to `upToMs`, and none overtakes another.
   * The variable KELVO_LATE does the same for a whole run of tests.
   */
  "debug/answerLate": { args: { upToMs: number }; data: void };
  /** Ends the engine's thread at once, because no signal can reach a single thread. */
  "debug/breakDown": { args: void; data: void };
  /** Closes the stores, so that their files can be replaced. Commands fail until they are opened again. */
  "debug/closeStores": { args: void; data: void };
  /** Starts as after a new start: nobody is signed in, and earlier debug commands and calls are forgotten. */
  "debug/openStores": { args: void; data: void };
  /** The last notice that stood for a message to a phone or mailbox, such as a code. */
  "debug/lastNotice": { args: void; data: Notice };
  /** From now on sample colleagues answer messages, as they do without --trial. */
  "debug/wakeColleagues": { args: void; data: void };
  /**
   * Sets how much of the directory has arrived; with a code the synchronisation has failed at this point. It can be
   * used at 100.
   */
  "debug/synchronise": { args: { percent: number; code?: number }; data: void };
  /** Marks these departments and units, with all below them, as still being loaded. All others have arrived. */
  "debug/awaitDepartments": { args: { departmentIds: DepartmentId[] }; data: void };
  /** Moves the clock by which calls ring and meetings begin, for all clients of the organisation. */
  "debug/moveClock": { args: { seconds: number }; data: void };
  "debug/listCalls": { args: void | { command?: string }; data: { calls: { command: string; args: unknown }[] } };
}
