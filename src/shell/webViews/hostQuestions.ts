/*
 * Lets code await the host's decision: a question is kept under a new number, sent out with it,
 * and settled when an answer bearing that number arrives.
 */
import type { HostQuestions } from "./protocol.ts";
import { report } from "./report.ts";

const questions = new Map<number, PromiseWithResolvers<unknown>>();
let last = 0;

/** Asks the host's main thread for a decision. Rejects if that fails. */
export function askHost<Name extends keyof HostQuestions>(
  name: Name,
  ...args: HostQuestions[Name]["args"]
): Promise<HostQuestions[Name]["answer"]> {
  const question = Promise.withResolvers<unknown>();
  questions.set(++last, question);
  report("asked", last, name, args);
  return question.promise as Promise<HostQuestions[Name]["answer"]>;
}

export function settleQuestion(id: number, answer: { value: unknown } | { failure: string }): void {
  const question = questions.get(id);
  // A second answer with the same number finds no question and does nothing.
  questions.delete(id);
  if ("failure" in answer) question?.reject(new Error(answer.failure));
  else question?.resolve(answer.value);
}
