import { computeContactPath } from "../../lib/directory/paths.ts";
import { useWindowMessage } from "../../lib/listening.ts";
import { useContact } from "../../store/modules/Contact.ts";

/** Handles requests to show a place in the directory, whose tab may not have been opened yet. */
export function useDirectoryJumps(showDirectory: () => void): void {
  useWindowMessage("goToContact", async (jump) => {
    const path = await computeContactPath(jump);
    if (!path) return;
    useContact().setJumpToContactKey(path);
    showDirectory();
  });
}
