import { onScopeDispose } from "vue";
import type { PageListener } from "../../bridge/channel.ts";
import { onPush, removePushListener } from "../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../bridge/native.ts";
import { ipcOn, ipcRemoveListener } from "../../bridge/pageHelpers.ts";
import { type BusEvents, Event } from "./event.ts";

// Each listens for as long as the view that asks is there.

export function useBus<Name extends keyof BusEvents>(name: Name, hear: (...payload: BusEvents[Name]) => void): void {
  Event.$on(name, hear);
  onScopeDispose(() => Event.$off(name, hear));
}

/** From the host or another window. */
export function useWindowMessage(name: string, hear: PageListener): void {
  ipcOn(name, hear);
  onScopeDispose(() => ipcRemoveListener(name, hear));
}

export function useWindowMessages(messages: Record<string, PageListener>): void {
  for (const [name, hear] of Object.entries(messages)) useWindowMessage(name, hear);
}

export function usePushes(hear: (push: AnyPush) => void): void {
  onPush(hear);
  onScopeDispose(() => removePushListener(hear));
}
