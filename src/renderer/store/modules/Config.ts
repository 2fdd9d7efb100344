/*
 * Tells the page's code which window it runs in, starting as a login window that is not the home
 * page.
 */
import { defineStore } from "pinia";
import { ref } from "vue";
import { WindowType } from "../../../common/windowConfig.ts";

/** The kind of window in which this page is shown. */
export const useConfig = defineStore("Config", () => {
  const win = ref<WindowType>(WindowType.login);
  const isHomePage = ref(false);

  function SET_CUR_WIN(kind: WindowType): void {
    win.value = kind;
  }

  function SET_IS_HOME_PAGE(isHome: boolean): void {
    isHomePage.value = isHome;
  }

  // The kind is already set when the promise is returned.
  async function setCurWin(kind: WindowType): Promise<void> {
    SET_CUR_WIN(kind);
  }

  return { win, isHomePage, SET_CUR_WIN, SET_IS_HOME_PAGE, setCurWin };
});
