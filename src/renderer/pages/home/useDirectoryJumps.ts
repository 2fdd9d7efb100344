import { computeContactPath } from "../../lib/directory/paths.ts";
import { useWindowMessage } from "../../lib/listening.ts";
import { useContact } from "../../store/modules/Contact.ts";

/** Cards, chats and other windows lead into the directory, which may be opened for the first time by that. */
export function useDirectoryJumps(showDirectory: () => void): void {
  useWindowMessage("goToContact", async (jump) => {
    const path = await computeContactPath(jump);
    if (!path) return;
    useContact().setJumpToContactKey(path);
    showDirectory();
  });
}
