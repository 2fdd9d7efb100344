import type { Bounds, Point } from "../bridge/geometry.ts";
import type { Tray } from "../shell/tray.ts";
import type { Shell } from "../shell/types.ts";
import { sharedObject } from "./sharedObject.ts";
import { trayListBounds } from "./windowManagerPlaces.ts";
import type { Windows } from "./windowManagerRequests.ts";

const LEFT_AFTER_MS = 500;

interface Surroundings {
  tray: Pick<Tray, "onPointer">;
  shell: Pick<Shell, "getCursorScreenPoint" | "getPrimaryDisplay">;
  windows: Pick<Windows, "showTrayMessageWin">;
  /** How many conversations wait. */
  waiting(): number;
}

/** A pointer that rests on the icon in the tray brings up a list of what waits. Most desktops do not tell of it. */
export function serveTrayList({ tray, shell, windows, waiting }: Surroundings): void {
  tray.onPointer?.((icon) => {
    sharedObject.trayBounds = icon;
    if (waiting() === 0) return;
    const { trayMessageWin, isOpenTrayWin } = sharedObject;
    if (trayMessageWin) {
      trayMessageWin.show();
      trayMessageWin.send("show");
    } else if (!isOpenTrayWin) {
      sharedObject.isOpenTrayWin = true;
      windows.showTrayMessageWin({ ...icon, trayNum: waiting() }, () => {
        sharedObject.trayMessageWin = undefined;
      });
    }
    clearTimeout(sharedObject.leaveTrayTimeout);
    sharedObject.leaveTrayTimeout = setTimeout(async () => {
      const point = await shell.getCursorScreenPoint();
      const places = [icon, sharedObject.trayWinPos];
      if (!places.some((place) => place && isInside(point, place))) sharedObject.trayMessageWin?.close();
    }, LEFT_AFTER_MS);
  });
}

/** The list grows and shrinks where it stands. */
export function fitTrayList(shell: Pick<Shell, "getPrimaryDisplay">, waiting: number): void {
  const { trayMessageWin, trayBounds } = sharedObject;
  if (!trayMessageWin || !trayBounds) return;
  const place = trayListBounds(trayBounds, waiting, shell.getPrimaryDisplay().workArea);
  trayMessageWin.setBounds(place);
  sharedObject.trayWinPos = place;
}

function isInside({ x, y }: Point, place: Bounds): boolean {
  return x > place.x && x < place.x + place.width && y > place.y && y < place.y + place.height;
}
