import type { Point, Size } from "../bridge/geometry.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { CardHiding, CardPlace, CardSize, ProfileCard } from "../bridge/profileCard.ts";
import { profileShowMode, WindowType } from "../common/windowConfig.ts";
import type { ShellWindow } from "../shell/types.ts";
import type { MultiDisplayTool } from "./multiDisplayTool.ts";
import type { WindowManager } from "./windowManager.ts";
import { windowKinds } from "./windowManagerKinds.ts";
import { cardPosition } from "./windowManagerPlaces.ts";

const HIGHEST_CARD = 500;
/** How long the card stays when the pointer leaves the name, so that the pointer can be moved to the card. */
const HIDES_AFTER_MS = 400;

export type ProfileWindows = ReturnType<typeof createProfileWindowManager>;

/** Manages the window that shows a person's card. Its page says how large it has to be. */
export function createProfileWindowManager(manager: WindowManager, displays: MultiDisplayTool) {
  const card = () => manager.windowOf(WindowType.profile);
  let opener: ShellWindow | undefined;
  let place: CardPlace = {};
  let hiding: NodeJS.Timeout | undefined;

  async function open(asker: ShellWindow, params: ProfileCard): Promise<WindowId | undefined> {
    clearTimeout(hiding);
    if (asker !== card()) opener = asker;
    place = { event: params.event, showMode: params.showMode };
    const option = await placeOfCard(manager, params, windowKinds.profile);
    return manager.openWin("profile", { params, title: params.title, option });
  }

  async function resize({ width, height, isActive, ...place }: CardSize): Promise<void> {
    const size = { width, height: Math.min(height, HIGHEST_CARD) };
    const position = await placeOfCard(manager, place, size);
    const window = card();
    if (!window) return;
    window.setMinimumSize(size.width, size.height);
    displays.setBoundsFromCorner(window, { ...window.getBounds(), ...size, ...position });
    if (isActive) window.show();
    else window.showInactive();
  }

  return {
    open,
    /** To be called when the card has been drawn, and again when its size has changed. */
    hasSize: (page: ShellWindow, size: Size) =>
      page === card() ? resize({ ...place, ...size, isActive: true }) : undefined,

    /** The operations that pages can call by name. */
    forPages: {
      isProfileWinShow: () => card()?.isVisible() ?? false,
      isProfileWinFocused: () => card()?.isFocused() ?? false,
      getProfileWinId: () => card()?.id,
      /** The window from which the card was opened. Messages that have no room on the card are shown there. */
      getPreviousWinId: () => (opener?.isDestroyed() ? undefined : opener?.id),
      reSizeProfileWin: resize,

      foucsOrblue(isFocused: boolean): void {
        if (isFocused) card()?.focus();
        else if (!opener?.isDestroyed()) opener?.focus();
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
    },
  };
}

/** The card's position beside the click that opened it, or nothing when there was no click. */
async function placeOfCard(manager: WindowManager, place: CardPlace, size: Size): Promise<Point | undefined> {
  const { event, showMode = profileShowMode.personal } = place;
  const main = manager.windowOf(WindowType.main)?.getBounds();
  if (!event || !main) return undefined;
  const { bounds } = await manager.pointerDisplay();
  return cardPosition(showMode, { x: event.screenX, y: event.screenY }, size, main, bounds);
}
