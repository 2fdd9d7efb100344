/*
 * Answers the commands about the application's own process and its end; terminating goes through a
 * fixed order of steps that finishes with closing both stores.
 */
import type { ApplicationCommands } from "../bridge/commands/application.ts";
import type { Handlers } from "./context.ts";
import { leave } from "./profile/presence.ts";

export const application: Handlers<ApplicationCommands> = {
  "application/monitorApplicationProcess": ({ applicationProcessID }, { log }) => {
    log.note(0, `[engine] the main window's page is process ${applicationProcessID}`);
  },

  "application/releaseLibrary": (_, { release }) => release(),

  "application/terminate": (_, context) => {
    const { release, installation, organisation, session } = context;
    release();
    // Leaving comes before the closes, because it is handed the context with both stores.
    leave(context);
    session.userId = undefined;
    organisation.close();
    installation.close();
  },
};
