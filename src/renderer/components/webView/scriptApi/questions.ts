import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { MemberPickerOptions, MemberPickerResult } from "../../../../bridge/selectors.ts";
import type { ScriptHost } from "./api.ts";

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
  | { people: MemberPickerOptions; answer(picked?: MemberPickerResult): void };

export function askToOpen({ question }: ScriptHost, chat: ChatToOpen): Promise<boolean> {
  return new Promise((resolve) => {
    question.value = {
      chat,
      answer(agrees: boolean) {
        question.value = undefined;
        resolve(agrees);
      },
    };
  });
}

export function askForPeople({ question }: ScriptHost, people: MemberPickerOptions) {
  return new Promise<MemberPickerResult | undefined>((resolve) => {
    question.value = {
      people,
      answer(picked?: MemberPickerResult) {
        question.value = undefined;
        resolve(picked);
      },
    };
  });
}
