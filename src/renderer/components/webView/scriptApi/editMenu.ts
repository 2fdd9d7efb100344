/*
 * Shows a menu for editing with the entries that a page offers, limited to cut, copy and paste.
 * The chosen role goes to the `edit` callback.
 */
import type { EditRole } from "../../../../bridge/menu.ts";
import { showMenu } from "../../../lib/contextMenu.ts";
import { t } from "../../../lib/translator.ts";
import { fieldsOf } from "./fields.ts";

/** Opens a menu at the pointer. The page decides which commands are possible there. */
export function showEditMenu(items: unknown, edit: (role: EditRole) => void): void {
  if (!Array.isArray(items)) return;
  const labels = new Map<unknown, string>([
    ["cut", t("剪切")],
    ["copy", t("复制")],
    ["paste", t("粘贴")],
  ]);
  // Other roles are dropped, and with none left no menu opens. A missing `enabled` counts as true.
  const offered = items.map(fieldsOf).flatMap(({ role, enabled }) => {
    const label = labels.get(role);
    return label ? { label, enabled: enabled !== false, click: () => edit(role as EditRole) } : [];
  });
  if (offered.length > 0) showMenu(offered);
}
