import { onScopeDispose, shallowRef } from "vue";

/** The time after a letter before the search begins, because another letter may follow. */
const WAIT_MS = 150;

/**
 * Asks one question at a time. Letters typed meanwhile are one further question, so answers never come in the wrong
 * order.
 */
export function useAnswers<Answer extends { keyword: string }>(
  keyword: () => string,
  find: (keyword: string) => Promise<Answer>,
) {
  const answer = shallowRef<Answer>();
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let running: Promise<void> | undefined;

  async function run(): Promise<void> {
    let latest: Answer;
    do latest = await find(keyword());
    while (!waiting && keyword() && keyword() !== latest.keyword);
    running = undefined;
    if (keyword() === latest.keyword) answer.value = latest;
  }

  function askNow(): void {
    clearTimeout(waiting);
    waiting = undefined;
    if (keyword()) running ??= run();
  }

  onScopeDispose(() => clearTimeout(waiting));
  return {
    answer,
    askNow,
    /** To be called when the keyword has changed. */
    ask(): void {
      clearTimeout(waiting);
      waiting = keyword() ? setTimeout(askNow, WAIT_MS) : undefined;
      if (!keyword()) answer.value = undefined;
    },
    /** Resolves when the answer belongs to the current keyword. */
    async settled(): Promise<void> {
      if (waiting) askNow();
      await running;
    },
  };
}
