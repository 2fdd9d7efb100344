import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { AuthorisationOptions } from "../../../bridge/permissionWindows.ts";
import type { Pushes } from "../../../bridge/pushes.ts";
import { CloudService } from "../../../common/codes/authorisation.ts";
import { askInOwnWindow } from "../askingWindows.ts";
import { t } from "../translator.ts";
import { windowManager } from "../windowManager.ts";
import { checkAuthorized } from "./cloud.ts";
import { CODE, type Code, getAuthTypeByServiceName, NEED_AUTH_TYPE, type NeedAuthType } from "./constant.ts";
import { askHere, askInMain, boundsInMiddle, placeFor } from "./dialogs.ts";
import { showPermissionToast } from "./util.ts";

export const AUTH_DIALOG_SIZE = { width: 300, height: 273 };
const INVITATION_SIZE = { width: 360, height: 148 };
const INVITATION_MARGIN = 100;

/** Asks the person to authorise the cloud service. Only one authorisation can run in the client. */
export async function authorise(options: AuthorisationOptions = {}): Promise<Code> {
  const place = await placeFor(AUTH_DIALOG_SIZE, options.display);
  if (place === "main") return (await askInMain("showAuthDialog", { ...options, display: 1 })) ?? CODE.authCanceled;
  if (place === "own") return (await askInAuthWindow(options)) ?? CODE.authCanceled;
  return asOnlyAuthorisation(async () => (await askHere("showAuthDialog", options)) ?? CODE.authCanceled, options);
}

async function askInAuthWindow(options: AuthorisationOptions): Promise<Code | undefined> {
  const bounds = await boundsInMiddle(AUTH_DIALOG_SIZE, options.parentId);
  return askInOwnWindow("showAuthDialog", (place) => windowManager.showAuthWin({ ...options, ...place, bounds }));
}

/** Runs `act` if no other authorisation is running in the whole client. */
export async function asOnlyAuthorisation(
  work: () => Promise<Code>,
  { isFromPassiveAuth }: AuthorisationOptions,
): Promise<Code> {
  if (!(await ipcInvoke("begin_authorisation", isFromPassiveAuth))) {
    showPermissionToast(t("正在授权"));
    return CODE.authIng;
  }
  try {
    return await work();
  } finally {
    await ipcInvoke("end_authorisation");
  }
}

const kinds: Partial<Record<number, NeedAuthType>> = {
  [CloudService.outsideContact]: NEED_AUTH_TYPE.chat,
  [CloudService.call]: NEED_AUTH_TYPE.voip,
  [CloudService.remoteAssistance]: NEED_AUTH_TYPE.voip,
  [CloudService.meeting]: NEED_AUTH_TYPE.meeting,
};

/** Tells the person that somebody tries to reach them by a service that they have not authorised. */
export async function invite(news: Pushes["profile/loginToUseSaasServiceNoti"]): Promise<void> {
  const [first] = news.messages;
  if (!first) return;
  const kind = kinds[first.iconType] ?? NEED_AUTH_TYPE.others;
  if ((await checkAuthorized(kind, news.meetingId)) !== CODE.unAuthorized) return;
  const { bounds } = await ipcInvoke("get_which_screen");
  const { sender: userId, tipsTitle: title, avatorUrl: avator, tipsType } = first;
  await windowManager.showPassiveAuthWin({
    userId,
    title,
    avator,
    type: getAuthTypeByServiceName(tipsType),
    bounds: {
      x: bounds.x + bounds.width - INVITATION_SIZE.width - INVITATION_MARGIN,
      y: bounds.y + INVITATION_MARGIN,
      ...INVITATION_SIZE,
    },
  });
}
