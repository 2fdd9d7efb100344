import type { Commands } from "../bridge/commands/index.ts";
import { application } from "./application.ts";
import type { Handlers } from "./context.ts";
import { debug } from "./debug.ts";
import { features } from "./features.ts";
import { profile } from "./profile/commands.ts";
import type { TrialOrder } from "./trial.ts";

export const commands: Handlers<Omit<Commands, TrialOrder>> = { ...application, ...debug, ...features, ...profile };
