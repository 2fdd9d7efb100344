/*
 * Stands between the caller and the engine's real answer function. A command that has an entry
 * among the test orders is obeyed directly, neither recorded nor disturbed; any other is recorded,
 * matched with a planned disturbance, and carried out unless it is to fail or hang. The orders and
 * this path share the recorded calls, the disturbances and the lateness, so a disturbance has to
 * be ordered before the command it should hit.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { DebugCommands } from "../bridge/commands/debug.ts";
import { type Answer, answerWith, hasEntry } from "./answers.ts";
import type { Context, Handlers } from "./context.ts";
import type { Push } from "./events.ts";
import { changePushes, synchronise } from "./profile/directory.ts";
import { moveClock } from "./timekeeping.ts";

export type TrialOrder =
  | "debug/pushEvent"
  | "debug/pushFrame"
  | "debug/disturb"
  | "debug/answerLate"
  | "debug/breakDown"
  | "debug/closeStores"
  | "debug/openStores"
  | "debug/listCalls"
  | "debug/lastNotice"
  | "debug/wakeColleagues"
  | "debug/synchronise"
  | "debug/awaitDepartments"
  | "debug/moveClock";

type Disturbance = Omit<DebugCommands["debug/disturb"]["args"], "command">;

const CALLS_KEPT = 5000;

/** Wraps `answer` with commands for tests: they can record calls and let them fail or wait. */
export function withTestCommands(answer: Answer, context: Context, openAgain: () => void): Answer {
  const calls: { command: string; argsText: string | undefined }[] = [];
  const disturbances = new Map<string, Disturbance>();
  let lateByMs = Number(process.env.KELVO_LATE ?? 0);
  let lastAnswer: Promise<unknown> = Promise.resolve();

  const orders: Handlers<Pick<DebugCommands, TrialOrder>> = {
    "debug/pushEvent": ({ eventName, eventData, toAll }) => {
      // Tests may push events of any name.
      const push = { eventName, eventData } as Push;
      if (toAll) context.organisation.commit((change) => change.announce("push", push));
      else context.push(push);
    },

    "debug/pushFrame": ({ event, args }) => {
      if (event === "kelvoVoipAudioEvent") return context.emit(event, bytes(args[0]));
      const [width, height, zoom, userId, imageData] = args;
      context.emit(event, Number(width), Number(height), Number(zoom), String(userId), bytes(imageData));
    },

    "debug/disturb": ({ command, ...disturbance }) => {
      // A new order for the same command replaces the former one, with whatever was left of its
      // `times`.
      disturbances.set(command, disturbance);
    },

    "debug/answerLate": ({ upToMs }) => {
      lateByMs = upToMs;
    },

    "debug/breakDown": () => process.exit(1),

    "debug/closeStores": () => {
      context.release();
      clearInterval(context.session.heartbeat);
      context.installation.close();
      context.organisation.close();
    },

    "debug/openStores": openAgain,

    "debug/listCalls": (wanted) => ({
      calls: calls
        .filter(({ command }) => !wanted?.command || command === wanted.command)
        .map(({ command, argsText }) => ({ command, args: argsText ? JSON.parse(argsText) : undefined })),
    }),

    "debug/wakeColleagues": () => {
      context.session.hasLiveColleagues = true;
    },

    "debug/synchronise": ({ percent, code }) => {
      context.session.directoryPercent = percent;
      synchronise(context, code);
    },

    "debug/awaitDepartments": ({ departmentIds }) => {
      // Has to be worked out before the set is replaced: if 1 and 2 were awaited and now only 2
      // is, then 1 has arrived and is pushed.
      const arrived = [...context.session.awaitedDepartments].filter((id) => !departmentIds.includes(id));
      context.session.awaitedDepartments = new Set(departmentIds);
      for (const push of changePushes(context, { departmentIds: arrived })) context.push(push);
    },

    "debug/moveClock": ({ seconds }) => context.organisation.commit((change) => moveClock(change, seconds * 1000)),

    "debug/lastNotice": () => context.session.notice ?? { title: "", text: "" },
  };
  const obey = answerWith(orders, context);

  const nextDisturbance = (command: string): Disturbance => {
    const disturbance = disturbances.get(command);
    if (!disturbance || disturbance.times === 0) return {};
    // Counts down in the stored object itself. With `times` 2 the next two calls are disturbed and
    // the third is not; without `times` the disturbance goes on until it is replaced.
    if (disturbance.times) disturbance.times -= 1;
    return disturbance;
  };

  return async (command, argsText) => {
    if (hasEntry(orders, command)) return obey(command, argsText);
    calls.push({ command, argsText });
    if (calls.length > CALLS_KEPT) calls.shift();

    const { delayMs, code, data, silent } = nextDisturbance(command);
    // A command that a test lets fail or hang is not carried out. One that is only delayed is carried out at once and
    // answered later.
    if (silent) return new Promise(() => {});
    // `data` is encoded twice, since the receiver parses the answer and then its data. If it is
    // undefined, JSON.stringify leaves the key out.
    const answerText =
      code === undefined ? await answer(command, argsText) : JSON.stringify({ code, data: JSON.stringify(data) });
    if (delayMs) await sleep(delayMs);
    if (lateByMs) {
      // Each answer also waits for the one before it, so random delays do not change the order:
      // with 300 ms for the first and 100 ms for the second, the second still leaves after the
      // first.
      lastAnswer = Promise.all([lastAnswer, sleep(Math.random() * lateByMs)]);
      await lastAnswer;
    }
    return answerText;
  };
}

function bytes(given: number | string | number[] | undefined): Uint8Array {
  // Anything but a list gives an empty array, and numbers wrap at 256, so 257 becomes 1.
  return Uint8Array.from(Array.isArray(given) ? given : []);
}
