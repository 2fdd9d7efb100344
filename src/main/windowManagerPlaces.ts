import type { Bounds, Display, Point, Size } from "../bridge/geometry.ts";
import { type ProfileShowMode, profileShowMode } from "../common/windowConfig.ts";

/** The smallest distance from the top, so that panels and the window's own title bar stay reachable. */
const HIGHEST = 32;
const TRAY_LIST_WIDTH = 220;

type Desktop = Pick<Display, "bounds" | "workArea">;

/** The middle of the main window's saved place, or of the display. The window is never larger than the work area. */
export function centredBounds({ width, height }: Size, { bounds, workArea }: Desktop, saved?: Bounds | null): Bounds {
  const around = saved?.x && saved.y ? saved : bounds;
  return {
    x: Math.ceil(around.x + (around.width - width) / 2),
    y: Math.max(HIGHEST, Math.ceil(around.y + (around.height - height) / 2)),
    width: Math.trunc(Math.min(workArea.width, width)),
    height: Math.trunc(Math.min(workArea.height, height)),
  };
}

/** The place beside the tray's icon, on the side that faces the middle of the screen. */
export function trayListBounds(icon: Bounds, conversations: number, screen: Size): Bounds {
  const size = { width: TRAY_LIST_WIDTH, height: conversations > 5 ? 342 : 54 * conversations + 72 };
  const isLeft = icon.x < screen.width / 2;
  const isRight = icon.x > screen.width / 2;
  const isUpper = icon.y < screen.height / 2;
  const isLower = icon.y > screen.height / 2;
  if (isLeft && isUpper) return { x: icon.x + icon.width, y: icon.y + icon.height, ...size };
  if (isLeft && isLower) return { x: icon.x + icon.width, y: icon.y - size.height, ...size };
  if (isRight && isUpper) return { x: icon.x - size.width, y: icon.y + icon.height, ...size };
  return { x: Math.trunc(icon.x) - size.width / 2, y: icon.y - size.height, ...size };
}

/** The place of a person's card. It does not cover the list from which it was opened. */
export function cardPosition(mode: ProfileShowMode, click: Point, card: Size, main: Bounds, display: Bounds): Point {
  if (mode === profileShowMode.personal) return click;
  if (mode === profileShowMode.chatListSearch) return { x: click.x + 35, y: click.y - 10 };
  const mainRight = main.x + main.width;
  const bottom = display.y + display.height;
  return {
    x: mainRight + 5 + card.width < display.x + display.width ? mainRight + 5 : mainRight - card.width,
    y: click.y + card.height < bottom ? click.y - 15 : bottom - card.height - 70,
  };
}
