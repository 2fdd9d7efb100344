import type { DebugCommands } from "../bridge/commands/debug.ts";
import type { HandlersFor } from "./answers.ts";
import type { Log } from "./log.ts";
import type { TrialOrder } from "./trial.ts";

/** Commands that only need the log: they work before the stores are open and after they are closed. */
export const debug: HandlersFor<Omit<DebugCommands, TrialOrder>, { log: Log }> = {
  "debug/writeLog": ({ logs }, { log }) => {
    for (const { level, msg } of logs) log.write(level, msg);
  },

  "debug/OpenDebugMode": ({ open_debug }, { log }) => {
    log.detailed = open_debug;
  },

  "debug/setDeviceType": ({ deviceType }, { log }) => {
    log.note(0, `[engine] this client runs on ${deviceType}`);
  },

  "debug/reportQzLocalPerformance": ({ report_key, report_value, report_info }, { log }) => {
    log.note(0, `[performance] ${report_key} ${report_value} ${report_info}`);
  },
};
