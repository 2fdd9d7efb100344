import type { SharedDocument } from "../../../../bridge/commands/calls.ts";
import type { CallCore } from "../useCall.ts";

/** A document that somebody presents in the call. */
export function useDocumentShow(_: CallCore) {
  return {
    /** The button of the control bar. */
    documentShowBtn(): void {},
    /** Somebody else presents one, perhaps since before this person came. */
    handleDocShareStarted(_document: SharedDocument): void {},
    async stopDocumentShow(): Promise<void> {},
  };
}
