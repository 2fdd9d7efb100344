import type { ApplicationCommands } from "./application.ts";
import type { DebugCommands } from "./debug.ts";
import type { FeaturesCommands } from "./features.ts";
import type { ProfileCommands } from "./profile.ts";

/** Every command of the engine: its name, its arguments and the data of its answer. */
export interface Commands extends ApplicationCommands, DebugCommands, FeaturesCommands, ProfileCommands {}
