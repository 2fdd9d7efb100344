import type { CaboraAuth, CaboraItem, CaboraSpace } from "../../../bridge/drive.ts";
import { t } from "../../lib/translator.ts";

/** A space, or a folder in one. */
export interface Place {
  spaceId: string;
  folderId: string;
  name: string;
  /** A folder has the rights of its space. */
  auth: CaboraAuth;
}

export interface Row {
  id: string;
  name: string;
  /** Who has changed the entry last; for a space, the person's rights there. */
  detail: string;
  /** The folder that the row opens. Absent for a file. */
  place?: Place;
  item?: CaboraItem;
}

const FOLDER = 1;
const FIRST = 100_000;
/** Spaces whose ids begin like this are made by the drive itself and are not shown. */
const HIDDEN = "r.";

const LEVELS: Record<CaboraAuth, () => string> = {
  0: () => t("权限未知"),
  1: () => t("可下载"),
  2: () => t("可编辑"),
  3: () => t("管理员"),
  4: () => t("仅预览"),
  255: () => t("无权限"),
};

export const canEdit = (place: Place | undefined): boolean => place?.auth === 2 || place?.auth === 3;

/** The own space comes first, then those that are pinned. */
export function rowsOfSpaces(spaces: readonly CaboraSpace[]): Row[] {
  const rank = ({ pos, topTime }: CaboraSpace) => (pos === FIRST ? 0 : topTime ? 1 : 2);
  return spaces
    .filter(({ spaceId }) => !spaceId.startsWith(HIDDEN))
    .toSorted((one, other) => rank(one) - rank(other))
    .map(({ spaceId, name, auth }) => ({
      id: spaceId,
      name,
      detail: LEVELS[auth]?.() ?? "",
      place: { spaceId, folderId: spaceId, name, auth },
    }));
}

/** Folders come first. */
export function rowsOfItems(items: readonly CaboraItem[], { auth }: Place): Row[] {
  return items.toSorted((one, other) => rankOf(one) - rankOf(other)).map((item) => rowOfItem(item, auth));
}

const rankOf = ({ fileType }: CaboraItem) => (fileType === FOLDER ? 0 : 1);

export function rowOfItem(item: CaboraItem, auth: CaboraAuth): Row {
  const { fileId, spaceId, name, fileType, updateUserName } = item;
  const place = fileType === FOLDER ? { spaceId, folderId: fileId, name, auth } : undefined;
  return { id: fileId, name, detail: updateUserName, place, item };
}
