import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { nameInConversation, type Viewer } from "../../lib/conversation/userNames.ts";
import { t } from "../../lib/translator.ts";

export interface NamePlace {
  conversation?: ConversationInRow;
  /** "chatName": only one name, in full. */
  mode?: "chatName";
  /** In the folder of other companies, the signed-in person is shown as "我". */
  outterFolderConv?: boolean;
}

type Person = Partial<UserRecord> | undefined;

/** Empty for an unknown person. */
export function shownName(user: Person, viewer: Viewer, { conversation, mode, outterFolderConv }: NamePlace): string {
  if (outterFolderConv && user && !user.isUserDeleted && user.userId === viewer.user.userId) return t("我");
  return nameInConversation(user, viewer, conversation, mode === "chatName");
}

/** A path may lead into inner records, as in "corpany.corpShortName". */
export function differIn(paths: readonly string[], one: Person, other: Person): boolean {
  const valueAt = (user: Person, path: string) =>
    path
      .split(/(?<!\\)\./)
      .reduce<unknown>((value, key) => value && Reflect.get(Object(value), key.replaceAll("\\.", ".")), user);
  return paths.some((path) => valueAt(one, path) !== valueAt(other, path));
}
