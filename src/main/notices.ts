import type { Notice } from "../bridge/native.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import { showNotice } from "../shell/desktopNotices.ts";
import type { ShellWindow } from "../shell/types.ts";

/** Shows what the organisation sends to the person's phone or mail: on this machine the desktop stands in for both. */
export async function deliverNotice(notice: Notice, mainWindow: ShellWindow | undefined): Promise<void> {
  const shown = await showNotice(customizationConfig[i18n.locale].appName, notice);
  // Without a service for notices the person would wait for a code that nobody shows.
  if (!shown)
    mainWindow?.send("show_common_dailog_in_main", { type: "toast", tips: `${notice.title}: ${notice.text}` });
}
