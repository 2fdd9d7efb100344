import { request } from "../../bridge/ipcBridge.ts";
import type { Command, ResultOf } from "../../bridge/native.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";

/** Longer than a slow server needs, shorter than people wait. */
const LONGEST_WAIT_MS = 20_000;

/** The engine may never answer; whoever waits for it has to get going again. Nothing when the time is up. */
export function inTime<Answer>(answer: Promise<Answer>): Promise<Answer | undefined> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => resolve(undefined), LONGEST_WAIT_MS);
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** For what a person watches: an engine that stays silent counts as one that cannot be reached. */
export async function requestInTime<Name extends Command>(
  ...asked: Parameters<typeof request<Name>>
): Promise<ResultOf<Name>> {
  return (await inTime(request<Name>(...asked))) ?? ({ code: UNREACHABLE } as ResultOf<Name>);
}
