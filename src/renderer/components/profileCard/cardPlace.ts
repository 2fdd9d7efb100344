import type { Point, Size } from "../../../bridge/geometry.ts";
import type { CardHints } from "../../../bridge/profileCard.ts";

const MARGIN = 5;
/** The rail and the title bar stay free. */
const LEFT = 60;
const TOP = 45;
/** What the top bar of the messages says stands here. */
const BELOW_TITLE: Point = { x: 330, y: 60 };

/** Where a card stands in the main window: beside the click, clear of the list that it was opened from, and whole. */
export function cardPlace(click: Point, card: Size, page: Size, hints: CardHints = {}): Point {
  const { memberListWidth, isTopBar, messageTopBarWidth, fromGroupManageInfoView } = hints;
  const { ChatListSearchLeft, ChatListSearchwidth = 0, iconTop } = hints;
  const [right, bottom] = [page.width - card.width - MARGIN, page.height - card.height - MARGIN];
  const beside = memberListWidth ? right - memberListWidth : Math.max(click.x + MARGIN, LEFT);
  let x = Math.min(beside, right);
  let y = x === LEFT || isTopBar ? TOP : click.y;
  if (messageTopBarWidth) ({ x, y } = BELOW_TITLE);
  if (ChatListSearchLeft) x = ChatListSearchLeft + ChatListSearchwidth + 44;
  if (iconTop && iconTop <= 375) y = iconTop + 60;
  if (fromGroupManageInfoView) ({ x, y } = { x: click.x, y: page.height < 1100 ? click.y - 250 : click.y });
  return { x: Math.max(0, Math.min(x, right)), y: Math.max(0, Math.min(y, bottom)) };
}
