import type { UserId } from "../../../../../bridge/ids.ts";
import { UNREACHABLE } from "../../../../../common/codes/serverError.ts";
import { toast } from "../../../../lib/appHelper.ts";
import { checkOutLinkOauth } from "../../../../lib/browserWindows.ts";
import { getAppConvIdByAppId } from "../../../../lib/conversation/rules.ts";
import { tellFailure } from "../../../../lib/links/clicks.ts";
import { requestInTime } from "../../../../lib/requestInTime.ts";
import { t } from "../../../../lib/translator.ts";
import { openFound } from "../../../../store/switching/found.ts";

/** Opens the page of an application, or its chat if it has none. */
export async function openApp(id: UserId): Promise<void> {
  const { code, data } = await requestInTime("workbench/getCorpAppInfo", { appid: Number(id) });
  if (code === UNREACHABLE) toast(t("网络不可用，请稍后再试"));
  else if (code !== 0) toast(t("该应用已停用，请联系公司管理员"));
  else if (data.homeUrl) await checkOutLinkOauth(data.homeUrl).catch(tellFailure);
  else await openFound(getAppConvIdByAppId(id)!);
}
