import type { PageMessage } from "../../../bridge/pageMessage.ts";

const FOLDER = "/static/image/icons/cabora";
const ICONS = {
  space: `${FOLDER}/cabora_list_space.svg`,
  text: `${FOLDER}/notaro_link_icon_doc.svg`,
  sheet: `${FOLDER}/notaro_link_icon_excel.svg`,
};

/** A picture of the client, a folder, or a file whose name decides its sign. */
export interface DriveIcon {
  picture?: string;
  isFolder?: boolean;
  name?: string;
}

/** The sign for a notice of the drive. The beginning of an id tells the kind of its object. */
export function iconOfNotice({ fileId = "", row2 = "" }: NonNullable<PageMessage["cabora"]>): DriveIcon {
  if (!fileId) return { picture: ICONS.space };
  if (fileId.includes("_d")) return { isFolder: true };
  if (/_l?w2/.test(fileId)) return { picture: ICONS.text };
  return fileId.includes("_e2") ? { picture: ICONS.sheet } : { name: row2 };
}

/** `picture`: the downloaded picture of `icon_url`. Nothing if the message has none of these. */
export function iconOfReply({ doc_url, name }: Partial<PageMessage>, picture?: string): DriveIcon | undefined {
  if (doc_url) return { picture: doc_url.includes("doc/excel") ? ICONS.sheet : ICONS.text };
  if (name) return { name };
  return picture ? { picture } : undefined;
}
