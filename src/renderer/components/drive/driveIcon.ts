import type { PageMessage } from "../../../bridge/pageMessage.ts";

const FOLDER = "/static/image/icons/cabora";
const ICONS = {
  space: `${FOLDER}/cabora_list_space.svg`,
  text: `${FOLDER}/notaro_link_icon_doc.svg`,
  sheet: `${FOLDER}/notaro_link_icon_excel.svg`,
};

/** A picture of ours, a folder, or a file whose name says what kind it is. */
export interface DriveIcon {
  picture?: string;
  isFolder?: boolean;
  name?: string;
}

/** Ids in the drive say by themselves what they stand for. */
export function iconOfNotice({ fileId = "", row2 = "" }: NonNullable<PageMessage["cabora"]>): DriveIcon {
  if (!fileId) return { picture: ICONS.space };
  if (fileId.includes("_d")) return { isFolder: true };
  if (/_l?w2/.test(fileId)) return { picture: ICONS.text };
  return fileId.includes("_e2") ? { picture: ICONS.sheet } : { name: row2 };
}

/** `picture`: that of `icon_url`, once it is on this machine. Without any of these there is none. */
export function iconOfReply({ doc_url, name }: Partial<PageMessage>, picture?: string): DriveIcon | undefined {
  if (doc_url) return { picture: doc_url.includes("doc/excel") ? ICONS.sheet : ICONS.text };
  if (name) return { name };
  return picture ? { picture } : undefined;
}
