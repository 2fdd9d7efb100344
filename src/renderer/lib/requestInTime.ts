import { request } from "../../bridge/ipcBridge.ts";
import type { Command, ResultOf } from "../../bridge/native.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { inTime } from "../../common/inTime.ts";

/**
 * For requests that a person waits for: without an answer within 20 seconds, it is the answer of an engine that cannot
 * be reached.
 */
export async function requestInTime<Name extends Command>(
  ...asked: Parameters<typeof request<Name>>
): Promise<ResultOf<Name>> {
  return (await inTime(request<Name>(...asked))) ?? ({ code: UNREACHABLE } as ResultOf<Name>);
}
