import type { MessageCommands } from "../../bridge/commands/message.ts";
import type { Handlers } from "../context.ts";
import { chatPermissions } from "./chatPermissions.ts";
import { downloading } from "./downloading.ts";
import { forwarding } from "./forwarding.ts";
import { reading } from "./reading.ts";
import { removing } from "./removing.ts";
import { sending } from "./sending.ts";

export const message: Handlers<MessageCommands> = {
  ...reading,
  ...sending,
  ...forwarding,
  ...removing,
  ...chatPermissions,
  ...downloading,
};
