/*
 * Decides whether a message's drive file may be used, and opens and describes the drive documents
 * that messages link to. For files, the permission check comes first, and a refusal leads to a
 * dialog or to one of the windows for applying. For documents, `documentOf` reads the message's
 * `notaro` field, and the functions for opening, naming and picturing build on it. Links and
 * places are opened through `tellFailure`, which shows a toast when the drive answers with an
 * error.
 */
import type { NativeResult } from "../../../bridge/native.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { DriveRefusal } from "../../../common/codes/serverError.ts";
import { appHelper, toast } from "../appHelper.ts";
import { escapePortInUrl } from "../links/addresses.ts";
import { error } from "../log.ts";
import { isCaboraFileMsg, isNotaroMsg, type SomeMessage } from "../message/kinds.ts";
import { imageLocalPath } from "../messageAccess/pictures.ts";
import { reasonOf } from "../reasonOf.ts";
import { t } from "../translator.ts";
import { windowManager } from "../windowManager.ts";
import { caboraIpc } from "./caboraIpc.ts";

/** By `documentType`. */
const DOCUMENTS = [
  { name: () => t("文档"), icon: "/static/image/icons/cabora/notaro_link_icon_doc.svg" },
  { name: () => t("表格"), icon: "/static/image/icons/cabora/notaro_link_icon_excel.svg" },
];

/**
 * A type without an entry gets the second one, so type 7 shows the spreadsheet icon.
 * `getNotaroMsgDescribe` and `getNotaroImgSrc` do not fall back like this.
 */
export const documentIcon = (type: number): string => (DOCUMENTS[type] ?? DOCUMENTS[1]!).icon;
export const documentKind = (type: number): string => (DOCUMENTS[type] ?? DOCUMENTS[1]!).name();

const storeIdOf = (message: SomeMessage) => message?.cabora?.storeId ?? "";

/** Messages without a file of the drive need no permission. */
export async function isCaboraFileHasPermission(message: SomeMessage): Promise<boolean> {
  // Only asks; unlike `judgePermissionAndJumpToPermission`, it shows the person nothing.
  if (!isCaboraFileMsg(message)) return true;
  const { data } = await caboraIpc.checkCaboraFilePermission(storeIdOf(message));
  // A missing answer counts as no permission.
  return data?.isPermissionOk === true;
}

/**
 * Called before a file is opened, saved or added to the favourites. Without permission the person is told why, or can
 * ask the owner.
 */
export async function judgePermissionAndJumpToPermission(message: SomeMessage): Promise<boolean> {
  if (!isCaboraFileMsg(message)) return true;
  const { server_code, data } = await caboraIpc.checkCaboraFilePermission(storeIdOf(message));
  // Handled first, because a deleted file may also come with `isPermissionOk: false`, and would
  // then lead to a window for applying.
  if (server_code === DriveRefusal.deleted) {
    const notice = { title: t("提示"), message: t("Cabora文件已被所有者删除"), buttons: [t("确定")] };
    appHelper.getContext().dialog.show({ ...notice, type: "info" });
    return false;
  }
  // Needs an explicit false. When the check brought no data, nothing opens, but the result below
  // is still false.
  if (data?.isPermissionOk === false) await turnToApplyPermission(message);
  // Both parts must agree: a forbidden code refuses even if the data says yes.
  return data?.isPermissionOk === true && server_code !== DriveRefusal.forbidden;
}

export async function turnToApplyPermission(message: SomeMessage): Promise<void> {
  const storeId = storeIdOf(message);
  const { code, data } = await caboraIpc.caboraFileApplyInfo(storeId);
  // A title wins over the tips if both are there. With neither, the failure is only logged.
  if (data?.applyInitInfo?.title) await windowManager.showCaboraApplyPermission({ storeId });
  else if (data?.applyTipInfo?.applyTips) await windowManager.showCaboraApplyingPermission({ storeId });
  else error(`[drive] ${storeId} cannot be asked for: ${code}`);
}

/** A document with a discussion opens together with it. */
export async function openNotaroMsg(message: SomeMessage): Promise<void> {
  const document = documentOf(message);
  // Without a readable document or a url, nothing happens and nothing is shown.
  if (!document || !message?.url) return;
  if (!document.mainid) return openNotaroOrCaboraWithUrl(message.url);
  await tellFailure(caboraIpc.openCaboraLink(message.url, document.mainid, message.conversationId));
}

export const openNotaroOrCaboraWithUrl = (url: string) => tellFailure(caboraIpc.openCaboraLink(url));

/** Opens the place that a notice of the drive is about. */
export const openPlace = ({ spaceId = "", destId = "", fileId = "" }: NonNullable<PageMessage["cabora"]>) =>
  tellFailure(caboraIpc.openCaboraEx(spaceId, destId, fileId));

async function tellFailure(opening: Promise<Pick<NativeResult, "code" | "message">>): Promise<void> {
  // Only an answer with a code other than 0 becomes a toast; a rejected request is passed on to
  // the caller.
  const answer = await opening;
  if (answer.code !== 0) toast(reasonOf(answer, t("无法打开此链接")));
}

export const isNotaroUrl = (url = "") => url.includes("/cgi-bin/doc/");
export const isCaboraUrl = (url = "") => url.includes("/cgi-bin/disk/");

export function getNotaroMsgDescribe(message: SomeMessage): string {
  // The -1 stands for a missing document and matches no entry, so the text is empty.
  return DOCUMENTS[documentOf(message)?.documentType ?? -1]?.name() ?? "";
}

/** Documents of kinds without an icon bring their own picture. */
export async function getNotaroImgSrc(message: SomeMessage): Promise<string> {
  // Type 1 gives the spreadsheet icon; type 2 has no entry, so the local path of the message's
  // preview image is used.
  const document = documentOf(message);
  if (!document) return "";
  return (
    DOCUMENTS[document.documentType]?.icon ?? escapePortInUrl(await imageLocalPath(message?.previewImageUrl ?? ""))
  );
}

/**
 * The shape is assumed and not checked when the field was JSON text.
 */
interface MessageDocument {
  documentType: number;
  mainid: string;
  documentId?: string;
  shareCode?: string;
}

export const documentOf = (message: SomeMessage): MessageDocument | undefined =>
  isNotaroMsg(message) ? readDocument(message?.notaro) : undefined;

/** Some senders write this field as JSON text, and text boxes hold it so. */
function readDocument(notaro: string | MessageDocument | undefined): MessageDocument | undefined {
  try {
    return typeof notaro === "string" ? JSON.parse(notaro) : notaro;
  } catch {
    // Text that is not JSON counts as no document, so one malformed message does not make its
    // callers throw.
    return undefined;
  }
}

/**
 * Takes the raw field, so the message's type is not looked at. Missing or unreadable text gives
 * false.
 */
export const isSheet = (notaro: string | undefined): boolean => readDocument(notaro)?.documentType === 1;
