import type { Point, Size } from "../bridge/geometry.ts";
import type { CardHiding, CardPlace, CardSize } from "../bridge/profileCard.ts";
import { profileShowMode, WindowType } from "../common/windowConfig.ts";
import type { MultiDisplayTool } from "./multiDisplayTool.ts";
import type { WindowManager } from "./windowManager.ts";
import { cardPosition } from "./windowManagerPlaces.ts";

const HIGHEST_CARD = 500;
/** Time for the pointer to get from a name to its card. */
const HIDES_AFTER_MS = 400;

/** Nothing when no click is known. */
export async function placeOfCard(manager: WindowManager, place: CardPlace, size: Size): Promise<Point | undefined> {
  const { event, showMode = profileShowMode.personal } = place;
  const main = manager.windowOf(WindowType.main)?.getBounds();
  if (!event || !main) return undefined;
  return cardPosition(showMode, { x: event.screenX, y: event.screenY }, size, main, await manager.pointerDisplay());
}

/** What pages can ask by name of the window that shows a person's card. */
export function createProfileWindowManager(manager: WindowManager, displays: MultiDisplayTool) {
  const card = () => manager.windowOf(WindowType.profile);
  let hiding: NodeJS.Timeout | undefined;

  return {
    isProfileWinShow: () => card()?.isVisible() ?? false,
    isProfileWinFocused: () => card()?.isFocused() ?? false,

    async reSizeProfileWin({ width, height, isActive, ...place }: CardSize): Promise<void> {
      const size = { width, height: Math.min(height, HIGHEST_CARD) };
      const position = await placeOfCard(manager, place, size);
      const window = card();
      if (!window) return;
      window.setMinimumSize(size.width, size.height);
      displays.setBoundsInside(window, { ...window.getBounds(), ...size, ...position });
      if (isActive) window.show();
      else window.showInactive();
    },

    foucsOrblue(isFocused: boolean): void {
      if (isFocused) card()?.focus();
    },

    hideDelay({ delayTime = HIDES_AFTER_MS, forceClose }: CardHiding = {}): void {
      const window = card();
      clearTimeout(hiding);
      hiding = setTimeout(() => {
        if (window && window === card() && (forceClose || !window.isFocused())) window.close();
      }, delayTime);
    },
    keepShow: () => clearTimeout(hiding),
    close(type: WindowType): void {
      if (type === WindowType.profile) manager.closeWin(type);
    },
  };
}
