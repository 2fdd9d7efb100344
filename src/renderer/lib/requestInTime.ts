import { request } from "../../bridge/ipcBridge.ts";
import type { Command, ResultOf } from "../../bridge/native.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { inTime } from "../../common/inTime.ts";

/** For what a person watches: an engine that stays silent counts as one that cannot be reached. */
export async function requestInTime<Name extends Command>(
  ...asked: Parameters<typeof request<Name>>
): Promise<ResultOf<Name>> {
  return (await inTime(request<Name>(...asked))) ?? ({ code: UNREACHABLE } as ResultOf<Name>);
}
