import type { Context } from "./context.ts";
import { beginConversations } from "./conversation/start.ts";
import { driveNews } from "./drive/state.ts";

/**
 * Pages ignore changes until they have got all of these pushes, so they are sent even when there is nothing to load.
 */
export function loadInitialData(context: Context): void {
  const { push } = context;
  push({ eventName: "initialData/conversationDidBeginLoading", eventData: {} });
  beginConversations(context);
  push({ eventName: "initialData/conversationDidEndLoading", eventData: {} });
  push({ eventName: "initialData/messageDidBeginLoading", eventData: {} });
  push({ eventName: "initialData/messageDidEndLoading", eventData: {} });
  context.session.toldDriveState = undefined; // another person may have been signed in before
  for (const news of driveNews(context)) push(news);
}
