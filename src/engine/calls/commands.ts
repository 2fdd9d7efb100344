import type { CallCommands } from "../../bridge/commands/calls.ts";
import type { Handlers } from "../context.ts";
import { documents } from "./documents.ts";
import { meetings } from "./meetings.ts";
import { media } from "./media.ts";
import { presenting } from "./presenting.ts";
import { talking } from "./talking.ts";

export const calls: Handlers<CallCommands> = {
  ...documents,
  ...media,
  ...meetings,
  ...presenting,
  ...talking,
};
