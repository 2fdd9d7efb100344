import type { DriveCommands } from "../bridge/commands/drive.ts";
import { Beside } from "./answers.ts";
import type { Handlers } from "./context.ts";
import { switchValue } from "./data/switches.ts";

export const drive: Handlers<DriveCommands> = {
  "cabora/getCaboraStatus": (_, { organisation }) => ({ isOpen: switchValue(organisation, "isOpenCabora") === true }),

  "cabora/getCustomName": (_, { organisation }) => {
    const name = (key: string, usual: string) => String(switchValue(organisation, key) || usual);
    return new Beside(
      { caboraName: name("caboraName", "Cabora"), notaroName: name("notaroName", "Notaro") },
      undefined,
    );
  },

  // The drive has a program of its own on Windows only.
  "cabora/openCabora": () => {},
  "cabora/openNotaro": () => {},
  "cabora/syncCaboraAutoStartState": () => {},
  "cabora/kelvo_notifyLogout": () => {},
};
