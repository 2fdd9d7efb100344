import type { MediaCommands } from "../media.ts";
import type { ApplicationCommands } from "./application.ts";
import type { CallCommands } from "./calls.ts";
import type { ConversationCommands } from "./conversation.ts";
import type { DebugCommands } from "./debug.ts";
import type { DriveCommands } from "./drive.ts";
import type { FeaturesCommands } from "./features.ts";
import type { MeetingCommands } from "./meetings.ts";
import type { MessageCommands } from "./message.ts";
import type { MessageFilesCommands } from "./messageFiles.ts";
import type { MessageKeepingCommands } from "./messageKeeping.ts";
import type { ProfileCommands } from "./profile.ts";
import type { SettingCommands } from "./setting.ts";
import type { StickerCommands } from "./stickers.ts";
import type { UtilsCommands } from "./utils.ts";
import type { WorkbenchCommands } from "./workbench.ts";

/** Every command of the engine: its name, its arguments and the data of its answer. */
export interface Commands
  extends ApplicationCommands,
    CallCommands,
    ConversationCommands,
    DebugCommands,
    DriveCommands,
    FeaturesCommands,
    MediaCommands,
    MeetingCommands,
    MessageCommands,
    MessageFilesCommands,
    MessageKeepingCommands,
    ProfileCommands,
    SettingCommands,
    StickerCommands,
    UtilsCommands,
    WorkbenchCommands {}
