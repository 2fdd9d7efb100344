import type { ApplicationCommands } from "../bridge/commands/application.ts";
import type { Handlers } from "./context.ts";

export const application: Handlers<ApplicationCommands> = {
  "application/monitorApplicationProcess": ({ applicationProcessID }, { log }) => {
    log.note(0, `[engine] the main window's page is process ${applicationProcessID}`);
  },

  "application/releaseLibrary": (_, { release }) => release(),

  "application/terminate": (_, { release, installation, organisation }) => {
    release();
    organisation.close();
    installation.close();
  },
};
