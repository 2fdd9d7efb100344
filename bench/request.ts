/*
 * Sends small requests from the main page to the engine, first one after another for the times,
 * then many at once to count the answers that do not arrive.
 */
import { startApp } from "../e2e/app.ts";
import type { Figure } from "../scripts/bench.ts";
import { median, quantile } from "../scripts/statistics.ts";

const IN_A_ROW = 2000;
const AT_ONCE = 1000;

/** The time of a request from a page to the engine and back. */
export default async function request(): Promise<Figure[]> {
  const page = (await startApp()).mainPage();
  const { times, answered } = await page.evaluate(
    async ([inARow, atOnce]) => {
      const ask = (number: string) =>
        new Promise<void>((resolve) => {
          // Each request has its own reply channel, such as row_0 or once_0, so an answer cannot
          // resolve another request.
          const reply = `ipc-channel-main-2-renderer_${number}` as const;
          ipcOnce(reply, () => resolve());
          ipcSend("ipc-channel-renderer-2-main", reply, "features/getValue", { key: "benchmark" }, 0);
        });
      const times: number[] = [];
      for (let number = 0; number < inARow; number++) {
        const start = performance.now();
        await ask(`row_${number}`);
        times.push(performance.now() - start);
      }
      let answered = 0;
      const all = Array.from({ length: atOnce }, (_, number) => ask(`once_${number}`).then(() => answered++));
      // A single lost answer would keep Promise.all waiting forever, so counting ends after ten
      // seconds at the latest. With 998 answers by then, 2 are reported as lost.
      await Promise.race([Promise.all(all), new Promise((resolve) => setTimeout(resolve, 10_000))]);
      return { times, answered };
    },
    [IN_A_ROW, AT_ONCE] as const,
  );
  return [
    { figure: "median", value: median(times), unit: "ms" },
    { figure: "p99", value: quantile(times, 0.99), unit: "ms" },
    { figure: "lost-of-1000", value: AT_ONCE - answered, unit: "requests" },
  ];
}
