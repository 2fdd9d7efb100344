import type { NativeResult } from "../../bridge/native.ts";
import { UNREACHABLE } from "../../common/codes/serverError.ts";
import { toast } from "./appHelper.ts";
import { t } from "./translator.ts";

/** The reason for a refusal, as a text for the person. Some answers and events have it in their data only. */
export function reasonOf(
  { code, message, data }: Partial<NativeResult> & Pick<NativeResult, "code">,
  otherwise = t("操作失败"),
): string {
  const said = message || (typeof data === "object" && data && "message" in data ? data.message : data);
  if (said && typeof said === "string") return said;
  return code === UNREACHABLE ? t("网络不可用，请稍后再试") : otherwise;
}

/** For a command after whose success nothing needs to be said: shows why it was refused. */
export async function explainRefusal(answered: Promise<NativeResult>, otherwise?: string): Promise<void> {
  const answer = await answered;
  if (answer.code !== 0) toast(reasonOf(answer, otherwise));
}
