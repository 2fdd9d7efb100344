import { request } from "../../bridge/ipcBridge.ts";
import type { Command, NativeResult, ResultOf } from "../../bridge/native.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { inTime } from "../../common/inTime.ts";
import { t } from "./translator.ts";

/**
 * For requests that a person waits for: without an answer within 20 seconds, it is the answer of an engine that cannot
 * be reached.
 */
export async function requestInTime<Name extends Command>(
  ...asked: Parameters<typeof request<Name>>
): Promise<ResultOf<Name>> {
  return (await inTime(request<Name>(...asked))) ?? ({ code: UNREACHABLE } as ResultOf<Name>);
}

/** The reason for a refusal, as a text for the person. Some commands have it as their data. */
export function reasonOf(
  { code, message, data }: Partial<NativeResult> & Pick<NativeResult, "code">,
  otherwise = t("操作失败"),
): string {
  const said = message || (typeof data === "string" && data);
  return said || (code === UNREACHABLE ? t("网络不可用，请稍后再试") : otherwise);
}
