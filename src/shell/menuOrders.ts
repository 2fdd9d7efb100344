/*
 * Passes menu orders for pages to one shared MenuSystem and its events back. Whichever order comes
 * first opens the connection. Keys typed in an open menu go to the page that last called takeKeys,
 * while accelerators are reported with the id of the page whose window received them.
 */
import { toMessage } from "../common/wire.ts";
import { MenuSystem } from "./menuSystem.ts";
import type { PageMessages } from "./pageMessages.ts";
import { type Page, pageOfWindow } from "./pages.ts";
import type { WindowOrders } from "./protocol.ts";
import { report } from "./report.ts";
import { scaleFactor, toPixels } from "./scale.ts";
import type { WindowSystem } from "./windowSystem.ts";

/** Carries out the host's orders for menus. Loaded after the first window, to keep the start quick. */
export function createMenuOrders(system: WindowSystem, messages: PageMessages) {
  let connected: Promise<MenuSystem> | undefined;
  let menuPage: Page | undefined;

  function menus(): Promise<MenuSystem> {
    // Keeps the promise rather than its result, so orders that overlap while connecting share one
    // MenuSystem.
    connected ??= connect();
    return connected;
  }

  async function connect(): Promise<MenuSystem> {
    return MenuSystem.connect(await system.manager.supportsShapes(), {
      keyPressed: (key) => menuPage && messages.send(menuPage, toMessage("menuKey", key)),
      left: () => report("menuLeft"),
      acceleratorPressed: (window, accelerator) => {
        const page = pageOfWindow(window);
        if (page) report("acceleratorPressed", page.id, accelerator);
      },
    });
  }

  return {
    async takeKeys(page: Page, question: number) {
      // Set before the keyboard is grabbed, so that even the first key has a page to go to.
      menuPage = page;
      await (await menus()).takeKeys();
      // Sent only after the display has replied to the grab, or at once if the keys were already
      // taken.
      report("answered", question, undefined);
    },
    async showMenu(page: Page, { bounds, shown, corner }: WindowOrders["showMenu"][0]) {
      const inPixels = { bounds: toPixels(bounds), shown: shown.map(toPixels), corner: corner * scaleFactor };
      (await menus()).show(page.window, inPixels);
    },
    async takeInMenu({ window }: Page) {
      await system.settled(window); // an earlier change of size must not arrive after the menu's own
      // makeFit resizes the window before putInto receives the container it returns.
      system.putInto(window, (await menus()).makeFit(window));
    },
    bindKeys: async ({ window }: Page, accelerators: string[]) => (await menus()).bindKeys(window, accelerators),
    releaseKeys: async ({ window }: Page, accelerators: string[]) => (await menus()).releaseKeys(window, accelerators),
    hideMenu: async () => (await menus()).hide(),
  };
}
