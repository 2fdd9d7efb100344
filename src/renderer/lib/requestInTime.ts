import { request } from "../../bridge/ipcBridge.ts";
import type { Command, NativeResult, ResultOf } from "../../bridge/native.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { inTime } from "../../common/inTime.ts";
import { t } from "./translator.ts";

/** For what a person watches: an engine that stays silent counts as one that cannot be reached. */
export async function requestInTime<Name extends Command>(
  ...asked: Parameters<typeof request<Name>>
): Promise<ResultOf<Name>> {
  return (await inTime(request<Name>(...asked))) ?? ({ code: UNREACHABLE } as ResultOf<Name>);
}

/** Why something was not done, for the person who wanted it. Some commands say it by their data alone. */
export function reasonOf(
  { code, message, data }: Partial<NativeResult> & Pick<NativeResult, "code">,
  otherwise = t("操作失败"),
): string {
  const said = message || (typeof data === "string" && data);
  return said || (code === UNREACHABLE ? t("网络不可用，请稍后再试") : otherwise);
}
