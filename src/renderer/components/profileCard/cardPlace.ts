import type { Point, Size } from "../../../bridge/geometry.ts";
import type { CardHints } from "../../../bridge/profileCard.ts";

const MARGIN = 5;
/** The width of the side navigation, which must not be covered. */
const LEFT = 60;
const TOP = 45;
/** The place for cards that are opened from the header of a chat. */
const BELOW_TITLE: Point = { x: 330, y: 60 };

/**
 * The position of a card in the main window: beside the click, completely visible, and beside the list from which it
 * was opened.
 */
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
