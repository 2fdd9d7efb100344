/*
 * Asks for an application's details and then takes one of three ways: a toast if the request
 * fails, its home page if it has one, otherwise its chat.
 */
import type { UserId } from "../../../../../bridge/ids.ts";
import { toast } from "../../../../lib/appHelper.ts";
import { checkOutLinkOauth } from "../../../../lib/browserWindows.ts";
import { getAppConvIdByAppId } from "../../../../lib/conversation/rules.ts";
import { tellFailure } from "../../../../lib/links/clicks.ts";
import { reasonOf } from "../../../../lib/reasonOf.ts";
import { requestInTime } from "../../../../lib/requestInTime.ts";
import { t } from "../../../../lib/translator.ts";
import { openFound } from "../../../../store/switching/found.ts";

/** Opens the page of an application, or its chat if it has none. */
export async function openApp(id: UserId): Promise<void> {
  // The request takes the id as a number, while the chat is looked up by the id as given.
  const answer = await requestInTime("workbench/getCorpAppInfo", { appid: Number(id) });
  if (answer.code !== 0) toast(reasonOf(answer, t("该应用已停用，请联系公司管理员")));
  else if (answer.data.homeUrl) await checkOutLinkOauth(answer.data.homeUrl).catch(tellFailure);
  else await openFound(getAppConvIdByAppId(id)!);
}
