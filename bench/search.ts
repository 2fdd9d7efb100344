import type { Page } from "playwright-core";
import { signIn, startAtLogin } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { crowdedOrganisation, waitForWholeList } from "./parts/crowd.ts";

const PEOPLE = 50_000;
const SEARCHES = 30;
/** The time between keys, about fifteen a second: faster than most people type. */
const KEY_HELD_MS = 60;

/** What is typed, and the person who is then the first result. */
export interface Word {
  typed: string;
  names: string[];
}

interface Search {
  /** The time from the last letter to the painted results. */
  rows: number;
  /** The time from each key to the painted letter. */
  letters: number[];
}

/** Searches for people by the sound of their names, among 50,000 people and in 5,000 conversations. */
export default async function search(): Promise<Figure[]> {
  const organisation = await crowdedOrganisation(PEOPLE);
  const [first, ...others] = wordsIn(organisation, SEARCHES + 1);
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, "linxiaoyu");
  await waitForWholeList(page);
  await page.getByRole("combobox", { name: "搜索" }).click();
  const { rows } = await searchFor(page, first!);
  const searches: Search[] = [];
  for (const word of others) searches.push(await searchFor(page, word));
  await app.quit();
  const times = searches.map((one) => one.rows);
  return [
    { figure: "median", value: median(times), unit: "ms" },
    { figure: "p95", value: quantile(times, 0.95), unit: "ms" },
    { figure: "first", value: rows, unit: "ms" },
    {
      figure: "letter-p95",
      value: quantile(
        searches.flatMap(({ letters }) => letters),
        0.95,
      ),
      unit: "ms",
    },
  ];
}

export function wordsIn(file: string, count: number): Word[] {
  const organisation = openOrganisation(file);
  const words = organisation.rows<{ typed: string; names: string }>`
    SELECT replace(pinyin, ' ', '') AS typed, json_group_array(DISTINCT name) AS names FROM people
    WHERE length(name) = 2 GROUP BY typed ORDER BY count(*) DESC, typed LIMIT ${count}`;
  organisation.close();
  return words.map(({ typed, names }) => ({ typed, names: JSON.parse(names) }));
}

async function searchFor(page: Page, { typed, names }: Word): Promise<Search> {
  await page.keyboard.press("Control+a");
  const recorder = await page.evaluateHandle((names) => {
    const letters: number[] = [];
    let pressedAt = 0;
    const painted = () =>
      new Promise<void>((resolve) =>
        requestAnimationFrame(() => {
          // This message arrives when the frame has been painted.
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve();
          port2.postMessage(undefined);
        }),
      );
    const pressed = ({ timeStamp }: KeyboardEvent) => {
      pressedAt = timeStamp;
    };
    async function typed() {
      const began = pressedAt;
      await painted();
      letters.push(performance.now() - began);
    }
    addEventListener("keydown", pressed, { capture: true });
    addEventListener("input", typed);
    return {
      async found() {
        const first = () => document.querySelector("[role=search] [role=option] .user-name")?.textContent ?? "";
        while (!names.some((name) => first().includes(name))) await painted();
        const rows = performance.now() - pressedAt;
        removeEventListener("keydown", pressed, { capture: true });
        removeEventListener("input", typed);
        return { rows, letters };
      },
    };
  }, names);
  for (const letter of typed) await page.keyboard.press(letter, { delay: KEY_HELD_MS });
  return recorder.evaluate((recorder) => recorder.found());
}
