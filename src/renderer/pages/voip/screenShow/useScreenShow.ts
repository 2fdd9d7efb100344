import type { UserId } from "../../../../bridge/ids.ts";
import type { useDocumentShow } from "../documentShow/useDocumentShow.ts";
import type { CallCore } from "../useCall.ts";

/** A screen that somebody presents in the call. */
export function useScreenShow(_: CallCore, _documents: ReturnType<typeof useDocumentShow>) {
  return {
    /** The button of the control bar. */
    screenShowBtn(): void {},
    /** Somebody else presents theirs, perhaps since before this person came. */
    handleShareDesktopStartPush(_sharer: { userId: UserId }): void {},
    /** The title bar's button for the small panel. */
    screenMiniShow(): void {},
    async stopScreenShow(): Promise<void> {},
  };
}
