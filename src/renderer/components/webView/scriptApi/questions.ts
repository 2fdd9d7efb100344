import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { MemberPickerOptions, MemberPickerResult } from "../../../../bridge/selectors.ts";
import type { ScriptCall, ScriptHost } from "./api.ts";

/** What `OpenChatDialog` shows. */
export interface ChatToOpen {
  title: string;
  topInfo: string;
  userIds?: readonly UserId[];
  conv?: ConversationRecord;
  isHasMsg?: boolean;
  msgInfo?: string;
}

/** What a page has somebody asked, over itself. It goes with the page, and gives way to the next one: then no answer comes. */
export type PageQuestion =
  | { chat: ChatToOpen; answer(agrees: boolean): void }
  | { people: MemberPickerOptions; answer(picked: MemberPickerResult | undefined): void };

export const askToOpen = (call: ScriptCall, host: ScriptHost, chat: ChatToOpen) =>
  ask<boolean>(call, host, (answer) => ({ chat, answer }));

export const askForPeople = (call: ScriptCall, host: ScriptHost, people: MemberPickerOptions) =>
  ask<MemberPickerResult | undefined>(call, host, (answer) => ({ people, answer }));

function ask<Answer>(
  { isThere }: ScriptCall,
  { question }: ScriptHost,
  asked: (answer: (given: Answer) => void) => PageQuestion,
): Promise<Answer> {
  return new Promise((resolve) => {
    // Nobody would know that another page than the one in sight wants it.
    if (!isThere()) return;
    question.value = asked((given) => {
      question.value = undefined;
      resolve(given);
    });
  });
}
