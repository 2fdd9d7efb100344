import type { MemberPickerOptions, MemberPickerResult } from "../../../../bridge/selectors.ts";
import type { ChatToOpen } from "../../../store/askedChat.ts";
import type { ScriptCall, ScriptHost } from "./api.ts";

/**
 * A question that is shown over a page. It disappears with the page, or when the next one comes; then the page gets no
 * answer.
 */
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
    // The page is gone, and the person would take the question for one of the page in sight.
    if (!isThere()) return;
    question.value = asked((given) => {
      question.value = undefined;
      resolve(given);
    });
  });
}
