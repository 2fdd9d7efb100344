/*
 * Gathers the handler tables of the engine's areas into one flat object keyed by command name. The
 * commands named by `TrialOrder` are left out of its type, so this table makes no promise about
 * them.
 */
import type { Commands } from "../bridge/commands/index.ts";
import { application } from "./application.ts";
import { calls } from "./calls/commands.ts";
import { media } from "./calls/mediaNews.ts";
import type { Handlers } from "./context.ts";
import { conversation } from "./conversation/commands.ts";
import { debug } from "./debug.ts";
import { drive } from "./drive/commands.ts";
import { features } from "./features.ts";
import { meetings } from "./meetings/commands.ts";
import { message } from "./message/commands.ts";
import { profile } from "./profile/commands.ts";
import { setting } from "./setting/commands.ts";
import type { TrialOrder } from "./trial.ts";
import { utils } from "./utils.ts";
import { workbench } from "./workbench/commands.ts";

/**
 * Spreading copies keys in order, and the compiler does not object when two tables share one: the
 * later handler silently replaces the earlier, so a command name belongs in one table only.
 */
export const commands: Handlers<Omit<Commands, TrialOrder>> = {
  ...application,
  ...calls,
  ...conversation,
  ...debug,
  ...drive,
  ...features,
  ...media,
  ...meetings,
  ...message,
  ...profile,
  ...setting,
  ...utils,
  ...workbench,
};
