import type { UserId } from "../../bridge/ids.ts";
import type { MessageContent } from "../../bridge/message.ts";
import type { AppId } from "../../bridge/workbench.ts";
import { ContentType } from "../../common/codes/message.ts";
import { roomOf } from "../conversation/rooms.ts";
import { seatAtOwnRooms, tellRoom } from "../conversation/seats.ts";
import type { Change } from "../data/organisation.ts";
import { post } from "../message/posting.ts";
import { conversationOf } from "./apps.ts";

/** What an application tells people comes into the conversation that each of them has with it. */
export function sayAsApp(change: Change, app: AppId, people: readonly UserId[], content: MessageContent): void {
  for (const person of people) {
    const room = roomOf(conversationOf(app), person);
    // Who has not signed in since there is this application has no seat there.
    if (!change.row`SELECT 1 FROM seats WHERE person = ${person} AND room = ${room}`) seatAtOwnRooms(change, person);
    post(change, { room, sender: String(app) as UserId, content, session: undefined });
    tellRoom(change, room);
  }
}

export interface MenuPress {
  change: Change;
  person: UserId;
  /** Of the item. */
  key: string;
}

/** Applications that work out their answers. All others have them in a table. */
const answering: Partial<Record<AppId, (press: MenuPress) => MessageContent | undefined>> = {};

/** What an application answers to an item of its menu. Nothing when it knows no such item. */
export function answerOf(app: AppId, press: MenuPress): MessageContent | undefined {
  const live = answering[app];
  if (live) return live(press);
  const stored = press.change.row<{ text: string }>`
    SELECT text FROM app_answers WHERE app = ${app} AND key = ${press.key}`;
  return stored && { contentType: ContentType.TEXT, richMessage: [{ text: stored.text }] };
}
