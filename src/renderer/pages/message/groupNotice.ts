import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { Point } from "../../../bridge/geometry.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import { isFullScreen } from "../../components/topBar/ownWindow.ts";
import { ask } from "../../lib/appHelper.ts";
import { whyNoNotice } from "../../lib/conversation/rights.ts";
import { t } from "../../lib/translator.ts";
import { windowManager } from "../../lib/windowManager.ts";
import { currentViewer } from "../../store/viewer.ts";

const WIDTH = 400;
const [GAP, BELOW_TOP] = [10, 40];

export function writeNotice(group: ConversationRecord): void {
  if (!tellMuted(group)) windowManager.showPublicBoard({ type: "edit", noticeConversation: group });
}

/** Opens the notice of a group. It can be edited in the same window. */
export async function readNotice(group: ConversationRecord): Promise<void> {
  if (tellMuted(group)) return;
  await windowManager.showPublicBoard({ type: "view", noticeConversation: group, ...(await besideWindow()) });
}

function tellMuted(group: ConversationRecord): boolean {
  const message = whyNoNotice(currentViewer().user.userId!, group);
  if (message) ask({ type: "info", title: t("提示"), message, buttons: [t("确定")] });
  return message !== "";
}

/** A place beside this window, or inside it if there is no room. */
async function besideWindow(): Promise<Point> {
  const [{ x, y, width }, { workArea }, isFull] = await Promise.all([
    ipcInvoke("get_current_window_bounds"),
    ipcInvoke("get_which_screen"),
    isFullScreen(),
  ]);
  const right = x + width;
  const fits = !isFull && right + GAP + WIDTH <= workArea.x + workArea.width;
  return { x: fits ? right + GAP : right - WIDTH, y: y + BELOW_TOP };
}
