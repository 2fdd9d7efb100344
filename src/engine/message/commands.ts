/*
 * Joins the handlers for everything that concerns messages, from reading and sending to stickers
 * and voices, into one object typed by four command interfaces of the bridge.
 */
import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { MessageFilesCommands } from "../../bridge/commands/messageFiles.ts";
import type { MessageKeepingCommands } from "../../bridge/commands/messageKeeping.ts";
import type { StickerCommands } from "../../bridge/commands/stickers.ts";
import type { Handlers } from "../context.ts";
import { chatPermissions } from "./chatPermissions.ts";
import { downloading } from "./downloading.ts";
import { fileLists } from "./fileLists.ts";
import { forwarding } from "./forwarding.ts";
import { keeping } from "./keeping.ts";
import { reading } from "./reading.ts";
import { clearing } from "./receivedFiles.ts";
import { removing } from "./removing.ts";
import { sending } from "./sending.ts";
import { stickers } from "./stickers.ts";
import { decoding } from "./voices.ts";

/**
 * Spreading copies the handlers in this order, so if two modules had a command of the same name,
 * the later one would replace the earlier without an error. Keep the names distinct.
 */
export const message: Handlers<MessageCommands & MessageFilesCommands & MessageKeepingCommands & StickerCommands> = {
  ...reading,
  ...sending,
  ...forwarding,
  ...removing,
  ...chatPermissions,
  ...downloading,
  ...clearing,
  ...fileLists,
  ...keeping,
  ...stickers,
  ...decoding,
};
