import type { EngineEvents, Notice } from "../native.ts";
import type { DepartmentId } from "../people.ts";

export interface LogEntry {
  /** 0 normal … 4 error */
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

  // Orders for tests and trials: unknown commands unless the program was started with --trial.

  /** Pushes an event to this client, or to every client of the organisation. */
  "debug/pushEvent": { args: { eventName: string; eventData: unknown; toAll?: boolean }; data: void };
  /** Emits a frame event of a call; bytes are given as numbers. */
  "debug/pushFrame": {
    args: { event: Exclude<keyof EngineEvents, "kelvoSdkEvent" | "kelvoNotice">; args: (number | string | number[])[] };
    data: void;
  };
  /** The next answers of a command come late, with a code of their own, or never. `times` absent: until told otherwise. */
  "debug/disturb": {
    args: { command: string; delayMs?: number; code?: number; data?: unknown; silent?: boolean; times?: number };
    data: void;
  };
  /** Ends the engine's thread on the spot: no signal reaches a thread alone. */
  "debug/breakDown": { args: void; data: void };
  /** Lets go of the stores, so that others can be put in their place. Until they are opened, commands fail. */
  "debug/closeStores": { args: void; data: void };
  /** Begins as after a start: nobody is signed in, and earlier orders and calls are forgotten. */
  "debug/openStores": { args: void; data: void };
  /** What the desktop showed last in the place of a phone or mailbox, such as a code. */
  "debug/lastNotice": { args: void; data: Notice };
  /** From now on colleagues who are signed in nowhere answer, as they do outside of trials. */
  "debug/wakeColleagues": { args: void; data: void };
  /** So much of the directory has arrived, or with a code: its way has failed there. At 100 it can be used. */
  "debug/synchronise": { args: { percent: number; code?: number }; data: void };
  /** From now on these departments and units are on their way, with all below them. The others have arrived. */
  "debug/awaitDepartments": { args: { departmentIds: DepartmentId[] }; data: void };
  /** Moves the clock by which calls ring and meetings begin, for all clients of the organisation. */
  "debug/moveClock": { args: { seconds: number }; data: void };
  "debug/listCalls": { args: void | { command?: string }; data: { calls: { command: string; args: unknown }[] } };
}
