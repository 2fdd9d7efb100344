/*
 * Pointer reports from the tray icon store its bounds, show or create the list, and restart a
 * timer that closes the list once the cursor has left. Fitting the list reads those stored bounds
 * and records the new place, which the timer then counts as part of the hover area. The two halves
 * meet through sharedObject, so fitting does nothing until bounds and window are set.
 */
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
  /** The number of conversations with new messages. */
  waiting(): number;
}

/** Opens a list of new messages when the pointer rests on the tray's icon. Most desktops do not report this. */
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
    // Each report puts the check off again, so it runs 500 ms after the last one and asks for the
    // cursor anew.
    clearTimeout(sharedObject.leaveTrayTimeout);
    sharedObject.leaveTrayTimeout = setTimeout(async () => {
      const point = await shell.getCursorScreenPoint();
      const places = [icon, sharedObject.trayWinPos];
      if (!places.some((place) => place && isInside(point, place))) sharedObject.trayMessageWin?.close();
    }, LEFT_AFTER_MS);
  });
}

/** Changes the height of the list to the number of conversations. */
export function fitTrayList(shell: Pick<Shell, "getPrimaryDisplay">, waiting: number): void {
  const { trayMessageWin, trayBounds } = sharedObject;
  if (!trayMessageWin || !trayBounds) return;
  const place = trayListBounds(trayBounds, waiting, shell.getPrimaryDisplay().workArea);
  trayMessageWin.setBounds(place);
  sharedObject.trayWinPos = place;
}

function isInside({ x, y }: Point, place: Bounds): boolean {
  // The edges count as outside: with x 10 and width 20, 11 to 29 lie inside.
  return x > place.x && x < place.x + place.width && y > place.y && y < place.y + place.height;
}
