/*
 * Spreads the handler tables for conversations into one, which the engine's main table spreads in
 * turn; for a repeated key the later table would win.
 */
import type { ConversationCommands } from "../../bridge/commands/conversation.ts";
import type { Handlers } from "../context.ts";
import { administration } from "./administration.ts";
import { creating } from "./creating.ts";
import { lists } from "./lists.ts";
import { members } from "./members.ts";
import { search } from "./search.ts";
import { state } from "./state.ts";

export const conversation: Handlers<ConversationCommands> = {
  ...lists,
  ...search,
  ...state,
  ...creating,
  ...members,
  ...administration,
};
