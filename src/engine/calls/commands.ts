/*
 * Joins five tables of handlers into the one for all call commands; if two had the same name, the
 * later one would win.
 */
import type { CallCommands } from "../../bridge/commands/calls.ts";
import type { Handlers } from "../context.ts";
import { devices } from "./devices.ts";
import { documents } from "./documents/commands.ts";
import { presenting } from "./presenting.ts";
import { remoteHelp } from "./remoteHelp.ts";
import { talking } from "./talking.ts";

export const calls: Handlers<CallCommands> = {
  ...devices,
  ...documents,
  ...presenting,
  ...remoteHelp,
  ...talking,
};
