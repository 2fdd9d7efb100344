import { join } from "node:path";
import type { Notice } from "../bridge/native.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { inTime } from "../common/inTime.ts";
import { getLangResPath, i18n } from "../common/translator.ts";
import { createNotices, type NoticeSender, type Notices, showNotice } from "../shell/desktopNotices.ts";
import type { ShellWindow } from "../shell/types.ts";
import { openExternal } from "./openExternal.ts";

/** A service that has not answered by then may never do so. */
const SHOWN_WITHIN_MS = 3000;

export const noticeSender = (): NoticeSender => ({
  name: customizationConfig[i18n.locale].appName,
  icon: join(import.meta.dirname, "../..", getLangResPath("logo/logo.svg")),
  open: i18n.t("打开"),
});

let leading: Notices<"latest"> | undefined;
let leadsTo = "";

/** Stands until it is clicked, or another one comes. */
function showLeading({ url = "", ...notice }: Notice): void {
  leading ??= createNotices(noticeSender(), () => openExternal(leadsTo).catch(() => {}));
  leadsTo = url;
  leading.show("latest", notice);
}

/** Shows what the organisation sends to the person's phone or mail: on this machine the desktop stands in for both. */
export async function deliverNotice(notice: Notice, mainWindow: ShellWindow | undefined): Promise<void> {
  if (notice.url) return showLeading(notice);
  const shown = await inTime(showNotice(noticeSender(), notice), SHOWN_WITHIN_MS);
  // Without a service for notices the person would wait for a code that nobody shows.
  if (!shown)
    mainWindow?.send("show_common_dailog_in_main", { type: "toast", tips: `${notice.title}: ${notice.text}` });
}
