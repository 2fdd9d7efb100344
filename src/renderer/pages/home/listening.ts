import { onScopeDispose } from "vue";
import type { PageListener } from "../../../bridge/channel.ts";
import { ipcBridge } from "../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../bridge/native.ts";
import { ipcOn, ipcRemoveListener } from "../../../bridge/pageHelpers.ts";

// The frame goes with the person who signs out, and so does what it listens to.

const { onPush, removePushListener } = new ipcBridge();

export function hearPushes(hear: (push: AnyPush) => void): void {
  onPush(hear);
  onScopeDispose(() => removePushListener(hear));
}

/** Of the host and of other windows. */
export function hearMessages(messages: Record<string, PageListener>): void {
  for (const [name, hear] of Object.entries(messages)) {
    ipcOn(name, hear);
    onScopeDispose(() => ipcRemoveListener(name, hear));
  }
}
