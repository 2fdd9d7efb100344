/*
 * Plays sequences of update offers against a simulated store of values and checks on which of them
 * the person would be asked. The engine's stored values live in a map that is emptied before each
 * test, while the clock is set for each offer.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { countPrompt, mayPrompt } from "./installPrompt.ts";

vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../../../bridge/pageHelpers.ts");

const stored = new Map<string, string>();
engineAnswers({
  "features/getValue": ({ key }) => ({ data: { value: stored.get(key) ?? "" } }),
  "features/setValue"({ key, value }) {
    stored.set(key, value);
    return {};
  },
});

beforeEach(() => stored.clear());

/** Answers for each of these times whether the person is asked. */
async function promptsAt(times: string[], type?: number): Promise<boolean[]> {
  const answers: boolean[] = [];
  for (const time of times) {
    // An entry reads "day version word": "1 2.0 told" is day 1, version 2.0, told anew. A missing
    // version means 2.0.
    const [day, version = "2.0", word] = time.split(" ");
    vi.setSystemTime(`2026-03-0${day}T12:00:00`);
    const offer = { hasNewVersion: true, version, type };
    answers.push(await mayPrompt(offer, word === "told"));
    // Counts only prompts that were really allowed, as a caller would after showing the dialog.
    if (answers.at(-1)) await countPrompt(offer, word === "told");
  }
  return answers;
}

test.each<[string, string[], boolean[]]>([
  [
    "three times, on different days",
    ["1", "1", "2", "2", "3", "4", "5"],
    [true, false, true, false, true, false, false],
  ],
  ["anew for another version", ["1", "1 2.1", "1 2.1"], [true, true, false]],
  ["anew when the organisation tells everybody", ["1", "1 2.0 told", "1", "1"], [true, true, true, false]],
])("an update is offered %s", async (_, times, expected) => {
  // In the first case the prompts leave 2, 1 and then 0 further ones, so days 4 and 5 get none.
  // Being told anew stores 3, which permits one more prompt on the same day.
  expect(await promptsAt(times)).toEqual(expected);
});

test("a required update is offered each time", async () => {
  expect(await promptsAt(["1", "1", "1", "1"], 1)).toEqual([true, true, true, true]);
});
