import { onScopeDispose, type ShallowRef, shallowRef, watch } from "vue";
import type { PageListener } from "../../bridge/channel.ts";
import type { ConversationInRow } from "../../bridge/conversation.ts";
import { onPush, removePushListener } from "../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../bridge/native.ts";
import { ipcOn, ipcRemoveListener, type WindowListener } from "../../bridge/pageHelpers.ts";
import type { WindowMessages } from "../../bridge/windowMessages.ts";
import { type NewsOf, windowNews } from "../../bridge/windowParams.ts";
import { type BusEvents, Event } from "./event.ts";

// Each listens for as long as the view that asks is there.

export function useBus<Name extends keyof BusEvents>(name: Name, hear: (...payload: BusEvents[Name]) => void): void {
  Event.$on(name, hear);
  onScopeDispose(() => Event.$off(name, hear));
}

/** From the host or another window. */
export function useWindowMessage<Name extends keyof WindowMessages>(name: Name, hear: WindowListener<Name>): void {
  ipcOn(name, hear);
  onScopeDispose(() => ipcRemoveListener(name, hear));
}

/** What the page's window is asked for again with. */
export function useWindowNews<Route extends keyof typeof windowNews>(
  route: Route,
  hear: (news: NewsOf<Route>) => void,
): void {
  useWindowMessage(windowNews[route], hear as PageListener); // windows of other kinds hear other news by the same name
}

export function useWindowMessages(listeners: { [Name in keyof WindowMessages]?: WindowListener<Name> }): void {
  for (const [name, hear] of Object.entries(listeners)) {
    useWindowMessage(name as keyof WindowMessages, hear as PageListener);
  }
}

export function usePushes(hear: (push: AnyPush) => void): void {
  onPush(hear);
  onScopeDispose(() => removePushListener(hear));
}

/** The window is seen again: while it was hidden, it has heard no pushes. */
export function useReturn(hear: () => void): void {
  const changed = () => document.hidden || hear();
  globalThis.document?.addEventListener("visibilitychange", changed);
  onScopeDispose(() => globalThis.document?.removeEventListener("visibilitychange", changed));
}

/** From now on the record is always that of the conversation as it is. */
export function keepCurrent(record: { value: ConversationInRow }): void {
  usePushes(({ eventName, eventData }) => {
    if (eventName !== "conversation/update") return;
    const { conversationId } = record.value;
    const news = eventData.conversations.find((conversation) => conversation.conversationId === conversationId);
    if (news) record.value = news;
  });
}

/** A conversation that somebody else has given, as it is now. */
export function useCurrent(given: () => ConversationInRow): ShallowRef<ConversationInRow> {
  const record = shallowRef(given());
  watch(given, (other) => {
    record.value = other;
  });
  keepCurrent(record);
  return record;
}
