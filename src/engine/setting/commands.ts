/*
 * Joins the handlers for the proxy, the organisation and maps into one table, and adds two that
 * need only a call or a flag.
 */
import type { SettingCommands } from "../../bridge/commands/setting.ts";
import type { Handlers } from "../context.ts";
import { maps } from "./maps.ts";
import { organisation } from "./organisation.ts";
import { proxy } from "./proxy.ts";
import { tidyPackages } from "./updateDownload.ts";

/**
 * With equal keys, a later entry would replace an earlier one.
 */
export const setting: Handlers<SettingCommands> = {
  ...proxy,
  ...organisation,
  ...maps,

  "setting/resetCheckUpdateState": (_, context) => tidyPackages(context),

  "setting/enableConsoleLog": ({ enableConsoleLog }, { log }) => {
    log.isOnConsole = enableConsoleLog;
  },
};
