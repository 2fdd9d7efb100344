import { expect, onTestFinished, test } from "vitest";
import { open } from "./childWindows.ts";
import { askToClose, listWindows } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { withoutServer } from "./situations.ts";

/** A session without an invitation that could end it. */
const accepted = { type: 1, userName: "林", currUserInfo: {}, currentConversation: {} };
const at = { x: 120, y: 140 };
const screen = { bounds: { x: 0, y: 0, width: 1920, height: 1080 } };

/** Without a position the window has to be in the middle. */
type Kind = [operation: string, options: object, title: string, width: number, height: number, x?: number, y?: number];

const kinds: Record<string, Kind[]> = {
  "the program's own": [
    ["showAboutWin", {}, "Kelvo", 460, 370],
    ["showSettingWin", {}, "设置", 582, 542],
    ["showNetworkSettingWin", {}, "Kelvo", 540, 460],
    ["showNoticeWin", {}, "编辑个人信息", 524, 584],
    ["showNewDeviceCheck", {}, "申请登录新设备", 420, 420],
    ["showVerifyRealNameWin", {}, "实名认证", 400, 200],
    ["showUpdateWin", {}, "Kelvo", 490, 340],
    ["showDebugWin", {}, "Kelvo", 1000, 600],
    ["showDockerWin", {}, "Kelvo", 400, 600],
  ],
  "for messages and groups": [
    ["showHistoryWin", {}, "消息管理器", 960, 680],
    ["showFavoriteWin", {}, "收藏", 600, 600],
    ["showFavoriteInfoWin", { conversationName_temp: "<b>林</b>" }, "<b>林</b>的聊天记录", 400, 476],
    ["showForwardMsgWin", { forwardMessage: { title: "周会" } }, "周会", 600, 720],
    ["showReadInfoWin", {}, "回执详情", 360, 560],
    ["showImgPreviewWin", { param: { msg: { width: 4000, height: 3000 } } }, "图片预览", 1045, 880],
    ["showGroupManageWin", { conv: {} }, "群管理", 580, 510],
    ["showModifyNickName", {}, "设置群昵称", 360, 200],
    ["showInviteConfirmWin", {}, "邀请详情", 360, 360],
    ["showInviteReasonWin", {}, "提示", 360, 224],
    ["showPublicBoard", { type: "view", ...at }, "群公告", 400, 600, at.x, at.y],
  ],
  "for people and choices": [
    [
      "showProfileWin",
      { userInfo: { userId: "1" }, event: { screenX: 1800, screenY: 140 } },
      "Kelvo",
      320,
      350,
      1600,
      140,
    ],
    ["showUnitInfoWin", {}, "Kelvo", 500, 560],
    ["showAuthWin", { bounds: at }, "Kelvo", 300, 273, at.x, at.y],
    ["showPassiveAuthWin", { params: {}, screen }, "Kelvo", 400, 180],
    ["showContactAddWin", {}, "Kelvo", 400, 200],
    ["showEmotionPicker", at, "Kelvo", 500, 304, at.x, at.y],
    ["showContactSelector", { param: at }, "选择联系人", 602, 562, at.x, at.y],
    ["showChatSelector", { param: { title: "转发" } }, "转发", 602, 562],
    ["showScreenSelect", { param: {} }, "屏幕共享选择", 730, 560],
    ["showMiniChatSelector", { param: at }, "Kelvo", 300, 450, at.x, at.y],
    ["showMiniChat", { param: at }, "Kelvo", 340, 460, at.x, at.y],
  ],
  "for drive and calls": [
    ["showCaboraSelectWin", {}, "Notaro选择默认保存路径", 560, 620],
    ["showCaboraApplyWin", {}, "申请权限", 400, 412],
    ["showCaboraApplyingWin", {}, "申请权限", 400, 250],
    ["showVoipWin", { params: {} }, "通话中", 360, 640],
    ["showVoipWin", { params: { isMulti: true } }, "通话中", 540, 650],
    ["showVoipInviteWin", { screen }, "Kelvo", 315, 137, 1595, 30],
    ["showMeetingInviteWin", { screen }, "Kelvo", 315, 194, 1565, 846],
    ["showRemoteWin", {}, "Kelvo", 1000, 600],
    ["showRemoteCallingWin", { params: accepted }, "远程协助", 400, 240],
    ["showRemoteInviteWin", { screen }, "Kelvo", 286, 210, 1584, 820],
    ["showRemoteInviteBarWin", {}, "Kelvo", 400, 40],
  ],
};

test.each(Object.entries(kinds))("windows %s open with their title, size and place, and close", async (_, kinds) => {
  const { page } = await withoutServer();
  // Windows of calls close by themselves once their call is over.
  await ask(page, "debug/disturb", { command: "voip/getCurrentRoom", code: 0 });
  onTestFinished(async () => void (await ask(page, "debug/disturb", { command: "voip/getCurrentRoom", times: 0 })));
  const main = await eventually(async () => (await listWindows())[0]!.id);
  const others = async () => (await listWindows()).filter(({ id }) => id !== main);
  for (const [operation, options, title, width, height, left, top] of kinds) {
    const bounds = {
      x: left ?? Math.ceil((1920 - width) / 2),
      y: top ?? Math.ceil((1080 - height) / 2),
      width,
      height,
    };
    await open(page, operation, options);
    await eventually(async () => expect(await others(), operation).toMatchObject([{ title, bounds }]));
    await askToClose((await others())[0]!.id);
    await eventually(async () => expect(await others(), operation).toEqual([]));
  }
});
