import { onScopeDispose, type ShallowRef, shallowRef, watch } from "vue";
import type { PageListener } from "../../bridge/channel.ts";
import type { ConversationInRow } from "../../bridge/conversation.ts";
import { onPush, removePushListener } from "../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../bridge/native.ts";
import { ipcOn, ipcRemoveListener, type WindowListener } from "../../bridge/pageHelpers.ts";
import type { WindowMessages } from "../../bridge/windowMessages.ts";
import { type NewsOf, windowNews } from "../../bridge/windowParams.ts";
import { type BusEvents, Event } from "./event.ts";

// Each of these listens as long as the calling component exists.

export function useBus<Name extends keyof BusEvents>(name: Name, hear: (...payload: BusEvents[Name]) => void): void {
  Event.$on(name, hear);
  onScopeDispose(() => Event.$off(name, hear));
}

/** Hears messages of the host or another window. */
export function useWindowMessage<Name extends keyof WindowMessages>(name: Name, hear: WindowListener<Name>): void {
  ipcOn(name, hear);
  onScopeDispose(() => ipcRemoveListener(name, hear));
}

/** Hears new parameters when the open window is asked for again. */
export function useWindowNews<Route extends keyof typeof windowNews>(
  route: Route,
  hear: (news: NewsOf<Route>) => void,
): void {
  // windows of other kinds get other data by the same message
  useWindowMessage(windowNews[route], hear as PageListener);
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

/** Called when the window is shown again, because hidden windows get no pushes. */
export function useShownAgain(hear: () => void): void {
  const changed = () => document.hidden || hear();
  globalThis.document?.addEventListener("visibilitychange", changed);
  onScopeDispose(() => globalThis.document?.removeEventListener("visibilitychange", changed));
}

/** Keeps the record of a conversation up to date. */
export function keepConversationCurrent(record: { value: ConversationInRow }): void {
  usePushes(({ eventName, eventData }) => {
    if (eventName !== "conversation/update") return;
    const { conversationId } = record.value;
    const news = eventData.conversations.find((conversation) => conversation.conversationId === conversationId);
    if (news) record.value = news;
  });
}

/** The current record of a conversation that was given by a prop. */
export function useCurrentConversation(given: () => ConversationInRow): ShallowRef<ConversationInRow> {
  const record = shallowRef(given());
  watch(given, (other) => {
    record.value = other;
  });
  keepConversationCurrent(record);
  return record;
}
