import type { Page } from "playwright-core";
import type { App } from "./app.ts";
import { eventually } from "./eventually.ts";

export const tab = (page: Page, name: string) =>
  page.getByRole("navigation").getByRole("button", { name, exact: true });

/** The page that draws menus. */
export function menuOf({ pages }: App): Promise<Page> {
  return eventually(() => {
    const page = pages().find((page) => page.url().includes("/menu.html"));
    if (!page) throw new Error("There is no menu");
    return page;
  });
}

/** Chooses an item of the open menu by its label, and the labels of the submenus that lead there. */
export async function choose(app: App, ...labels: string[]): Promise<void> {
  const menu = await menuOf(app);
  for (const label of labels) await menu.getByRole("menuitem").getByText(label, { exact: true }).click();
}
