import type { OutgoingLink } from "../../bridge/commands/message.ts";
import type { CaboraAuth } from "../../bridge/drive.ts";
import type { Point } from "../../bridge/geometry.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import { documentCard } from "../../common/driveCard.ts";
import { i18n } from "../../common/translator.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { contentOf } from "../message/outgoing.ts";
import { send } from "../message/sending.ts";
import { documentsOf } from "./records.ts";
import { levelAt, mayLook } from "./rights.ts";
import { mention, share } from "./sharing.ts";

/** For what somebody has been asked in a page of the drive. */
export type Purpose =
  | { kind: "share"; place: string; level: CaboraAuth }
  | { kind: "mention"; document: string; content: string }
  | { kind: "send"; documents: readonly string[] }
  /** `at`: where the first window stands. */
  | { kind: "discuss"; document: string; at: Point };

/** As the client answers. Which lists there are depends on the question. */
export interface Chosen {
  selectedUserIds?: UserId[];
  selectedDepartmentIds?: string[];
  selectedConversations?: string[];
}

/** It is the person's own doing, in their own client: with their rights, and no more. Answers what to tell them. */
export function carryOut(purpose: Purpose, chosen: Chosen, context: Context): string {
  const { organisation, me, push } = context;
  const people = chosen.selectedUserIds ?? [];
  const departments = (chosen.selectedDepartmentIds ?? []).map((id) => Number(id) as DepartmentId);
  const chats = (chosen.selectedConversations ?? []) as ConversationId[];
  if (people.length + departments.length + chats.length === 0) return "";
  switch (purpose.kind) {
    case "share":
      share(organisation, me, purpose.place, { people, departments, level: purpose.level });
      return i18n.t("已共享");
    case "mention":
      mention(organisation, me, purpose.document, people, purpose.content);
      return i18n.t("已提醒");
    case "send":
      for (const chat of chats) {
        for (const id of purpose.documents) {
          const notaro = cardOf(organisation, me, id);
          if (notaro) send(context, chat, contentOf({ notaro }));
        }
      }
      return i18n.t("已发送");
    case "discuss": {
      const { document: docId, at } = purpose;
      const place = { positionX: at.x, positionY: at.y, isBottomLeftPosition: false };
      const data = { ...place, docId, conversationIds: chats };
      push({ eventName: "cabora/kelvo_openDiscussWindows", eventData: { data } });
      return "";
    }
  }
}

/** Nothing of a document that somebody may not read. */
function cardOf(organisation: Reader, person: UserId, id: string): (OutgoingLink & { notaro: string }) | undefined {
  const [document] = mayLook(levelAt(organisation, person, id)) ? documentsOf(organisation, person, { id }) : [];
  if (!document) return undefined;
  const { notaro, ...link } = documentCard(document, i18n.t("文档"));
  return { ...link, imageUrl: "", notaro: JSON.stringify(notaro) };
}
