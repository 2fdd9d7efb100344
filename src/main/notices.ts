import { join } from "node:path";
import type { Notice } from "../bridge/native.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { inTime } from "../common/inTime.ts";
import { getLangResPath, i18n } from "../common/translator.ts";
import { createNotices, type NoticeSender, type Notices, showNotice } from "../shell/desktopNotices.ts";
import type { ShellWindow } from "../shell/types.ts";
import { openExternal } from "./openExternal.ts";

/** How long to wait for the desktop's notice service. It may never answer. */
const SHOWN_WITHIN_MS = 3000;

export const noticeSender = (): NoticeSender => ({
  name: customizationConfig[i18n.locale].appName,
  icon: join(import.meta.dirname, "../..", getLangResPath("logo/logo.svg")),
  open: i18n.t("打开"),
});

let leading: Notices<"latest"> | undefined;
/** Where a click on the notice leads that stands. Empty if there is none. */
let leadsTo = "";

/**
 * Shows a notice that opens an address when it is clicked. It replaces the one before. While another window has the keys,
 * the one before leads to the new address instead: a sign-in that nobody looks at needs one every two minutes, and would
 * send notices all day.
 */
function showLeading({ url = "", ...notice }: Notice, mainWindow: ShellWindow | undefined): void {
  leading ??= createNotices(noticeSender(), () => {
    openExternal(leadsTo).catch(() => {});
    leadsTo = "";
  });
  if (!leadsTo || mainWindow?.isFocused()) leading.show("latest", notice);
  leadsTo = url;
}

function withdrawLeading(): void {
  leadsTo = "";
  leading?.withdraw("latest");
}

/**
 * Shows codes and messages that the organisation would send to a phone or a mailbox. Here they appear as notices of the
 * desktop.
 */
export async function deliverNotice(notice: Notice | undefined, mainWindow: ShellWindow | undefined): Promise<void> {
  if (!notice) return withdrawLeading();
  if (notice.url) return showLeading(notice, mainWindow);
  const shown = await inTime(showNotice(noticeSender(), notice), SHOWN_WITHIN_MS);
  // On a desktop without notices a dialog shows it, or the person would wait for the code in vain.
  if (!shown)
    mainWindow?.send("show_common_dailog_in_main", { type: "toast", tips: `${notice.title}: ${notice.text}` });
}
