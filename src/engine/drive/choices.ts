import type { OutgoingLink } from "../../bridge/commands/message.ts";
import type { CaboraAuth, DriveOrders } from "../../bridge/drive.ts";
import type { Point } from "../../bridge/geometry.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import { documentCard } from "../../common/driveCard.ts";
import { i18n } from "../../common/translator.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { contentOf } from "../message/outgoing.ts";
import { send } from "../message/sending.ts";
import { documentsOf } from "./records.ts";
import { levelAt, mayLook } from "./rights.ts";
import { mention, share } from "./sharing.ts";

/** Why a page of the drive has asked somebody to choose, and what the choice applies to. */
export type Purpose =
  | { kind: "share"; place: string; level: CaboraAuth }
  | { kind: "mention"; document: string; content: string }
  | { kind: "send"; documents: readonly string[] }
  /** `at` is the position of the first window. */
  | { kind: "discuss"; document: string; at: Point };

/** The answer of the client. Which lists it has depends on the question. */
export interface Chosen {
  selectedUserIds?: UserId[];
  selectedDepartmentIds?: string[];
  selectedConversations?: string[];
}

export type Outcome = DriveOrders["cabora/kelvo_showToast"]["data"];

/** Carries out what the person has chosen, in their own client and with their rights. Returns the text to show them. */
export function carryOut(purpose: Purpose, chosen: Chosen, context: Context): Outcome | undefined {
  const { organisation, me, push } = context;
  const people = chosen.selectedUserIds ?? [];
  const departments = (chosen.selectedDepartmentIds ?? []).map((id) => Number(id) as DepartmentId);
  const chats = (chosen.selectedConversations ?? []) as ConversationId[];
  if (people.length + departments.length + chats.length === 0) return undefined;
  switch (purpose.kind) {
    case "share":
      share(organisation, me, purpose.place, { people, departments, level: purpose.level });
      return { message: i18n.t("已共享") };
    case "mention":
      mention(organisation, me, purpose.document, people, purpose.content);
      return { message: i18n.t("已提醒") };
    case "send": {
      const cards = purpose.documents.map((id) => contentOf({ notaro: cardOf(organisation, me, id) }));
      const missed = chats.flatMap((conversationId) => {
        const reason = refusalOf(() => {
          for (const card of cards) send(context, conversationId, card);
        });
        return reason === undefined ? [] : { conversationId, reason };
      });
      return missed.length > 0 ? { message: "", missed } : { message: i18n.t("已发送") };
    }
    case "discuss": {
      const { document: docId, at } = purpose;
      const place = { positionX: at.x, positionY: at.y, isBottomLeftPosition: false };
      const data = { ...place, docId, conversationIds: chats };
      push({ eventName: "cabora/kelvo_openDiscussWindows", eventData: { data } });
      return undefined;
    }
  }
}

/** Runs `act`. If it is refused, returns the reason as a text for the person. */
export function refusalOf(act: () => void): string | undefined {
  try {
    act();
  } catch (error) {
    if (error instanceof Refusal) return error.message || i18n.t("操作失败，请重试");
    throw error;
  }
  return undefined;
}

function cardOf(organisation: Reader, person: UserId, id: string): OutgoingLink & { notaro: string } {
  const [document] = mayLook(levelAt(organisation, person, id)) ? documentsOf(organisation, person, { id }) : [];
  if (!document) throw new Refusal(FAILED, i18n.t("没有访问权限"));
  const { notaro, ...link } = documentCard(document, i18n.t("文档"));
  return { ...link, imageUrl: "", notaro: JSON.stringify(notaro) };
}
