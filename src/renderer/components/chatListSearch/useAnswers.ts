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
  let isRunning = false;
  /** The question whose answer is awaited. */
  let asked: { keyword: string; answer: Promise<Answer> } | undefined;

  function findOnce(keyword: string): Promise<Answer> {
    if (asked?.keyword === keyword) return asked.answer;
    const own = { keyword, answer: find(keyword) };
    asked = own;
    const forget = () => {
      if (asked === own) asked = undefined;
    };
    own.answer.then(forget, forget);
    return own.answer;
  }

  async function run(): Promise<void> {
    isRunning = true;
    try {
      let latest: Answer;
      do latest = await findOnce(keyword());
      while (!waiting && keyword() && keyword() !== latest.keyword);
      if (keyword() === latest.keyword) answer.value = latest;
    } finally {
      isRunning = false;
    }
  }

  function askNow(): void {
    clearTimeout(waiting);
    waiting = undefined;
    if (keyword() && !isRunning) run();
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
    /** The answer to this keyword, also when another one is typed meanwhile, or the list is gone. */
    answerTo: async (keyword: string): Promise<Answer> =>
      answer.value?.keyword === keyword ? answer.value : findOnce(keyword),
  };
}
