import { sep } from "node:path";
import type { FileRequest, MessageCommands, PictureRequest } from "../../bridge/commands/message.ts";
import type { MessageId } from "../../bridge/ids.ts";
import type { FileFindings } from "../../bridge/message.ts";
import type { FileTransfer } from "../../bridge/pushes.ts";
import { ContentType, TransferFailure } from "../../common/codes/message.ts";
import { hasContent, placeIn } from "../../fileSystem/places.ts";
import { Cancelled, type Progress } from "../../fileSystem/progress.ts";
import { makeThumbnail } from "../../fileSystem/thumbnails.ts";
import { Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { pictureFile } from "../profile/pictures.ts";
import { downloadFolderOf } from "../profile/settings.ts";
import { warnOfTrouble } from "../warnings.ts";
import { conclude, isOnlyWarned } from "./fileCheck.ts";
import { keepPlace } from "./filePlaces.ts";
import { cachePlace, download, fileFor, localFile, safeName, sentPlace, thumbnailPlace } from "./files.ts";
import { Expired } from "./moving.ts";
import { noteReceived } from "./receivedFiles.ts";

type DownloadingCommand =
  "message/getCachedFile" | "message/downloadFile" | "message/downloadDependFile" | "message/cancelDownload";

const downloads = new Map<string, { controller: AbortController; path: Promise<string> }>();
/** Files that were not saved because of a warning, by the id under which they were checked. */
const heldBack = new Map<MessageId | "", FileRequest>();

class Missing extends Error {}

export const downloading: Handlers<Pick<MessageCommands, DownloadingCommand>> = {
  "message/getCachedFile": (asked, context) => {
    if (!("files" in asked)) return { fileLocalPath: presentFile(context, asked) };
    const files = asked.files.map((file) => ({ fileId: idIn(file), path: presentFile(context, file) }));
    return { fileLocalPath: "", files };
  },

  "message/downloadFile": async (asked, context) => {
    if (asked.fileCacheType !== "image" || !asked.needThumbnail)
      return { fileLocalPath: await provide(context, asked) };
    const present = presentThumbnail(context, asked.imageUrl);
    if (present) return { fileLocalPath: present };
    const place = thumbnailPlace(context, asked.imageUrl);
    const picture = await provide(context, { ...asked, needThumbnail: false });
    await makeThumbnail(picture, place).catch(() => {
      throw new Refusal(TransferFailure.unsupported);
    });
    return { fileLocalPath: place };
  },

  "message/downloadDependFile": async ({ messageId }, context) => {
    const asked = heldBack.get(messageId);
    if (!asked) throw new Refusal(TransferFailure.failed);
    return { fileLocalPath: await provide(context, asked, true) };
  },

  "message/cancelDownload": ({ fileId }) => {
    for (const [key, { controller }] of downloads) {
      if (!key.startsWith(`${fileId}\n`)) continue;
      controller.abort();
      downloads.delete(key); // a new request starts a new download
    }
  },
};

function presentFile(context: Context, asked: PictureRequest | { fileId: string; asSent?: boolean }): string {
  if (!("imageUrl" in asked)) return localFile(context, asked.fileId, asked.asSent);
  const { imageUrl: id, needThumbnail } = asked;
  const stored = fileFor(context, id);
  const places = needThumbnail
    ? [presentThumbnail(context, id)]
    : [localFile(context, id), stored && cachePlace(context, stored)];
  // Only files in the client's folder: pages may not load others, such as the sender's own copy.
  return places.find((place) => place?.startsWith(context.dataDir + sep) && hasContent(place)) ?? "";
}

/** The thumbnail, if the person may still see the whole picture: access to files of the drive can end. */
function presentThumbnail(context: Context, id: string): string {
  const place = thumbnailPlace(context, id);
  return hasContent(place) && (fileFor(context, id) || pictureFile(context, id)) ? place : "";
}

async function provide(context: Context, asked: PictureRequest | FileRequest, isAccepted = false): Promise<string> {
  const id = idIn(asked);
  const target = asked.fileCacheType === undefined ? (asked.saveFilePath ?? "") : "";
  const present = target ? "" : presentFile(context, asked);
  if (present) return present;
  // A second request for the same file waits for the running transfer.
  const key = `${id}\n${asked.fileCacheType ?? target}\n${isAsSent(asked)}`;
  const running = downloads.get(key) ?? begin(context, id, target, asked, isAccepted);
  downloads.set(key, running);
  try {
    return await running.path;
  } catch (error) {
    if (asked.fileCacheType === undefined && isOnlyWarned(error)) {
      heldBack.set(asked.fileCheckMesasgeId ?? asked.messageId ?? "", asked);
    }
    throw new Refusal(codeOf(error));
  } finally {
    if (downloads.get(key) === running) downloads.delete(key);
  }
}

function idIn(asked: PictureRequest | { fileId: string }): string {
  return "imageUrl" in asked ? asked.imageUrl : asked.fileId;
}

const isAsSent = (asked: PictureRequest | FileRequest): boolean => "asSent" in asked && asked.asSent === true;

function begin(context: Context, id: string, target: string, asked: PictureRequest | FileRequest, isAccepted: boolean) {
  const controller = new AbortController();
  return { controller, path: fetchFile(context, id, target, asked, { signal: controller.signal, isAccepted }) };
}

/** Whether the file goes into the person's downloads. Pictures and voice messages are only cached for display. */
function belongsToPerson({ organisation }: Context, asked: PictureRequest | FileRequest): boolean {
  if (asked.fileCacheType === "image") return false;
  return !organisation.row`
    SELECT 1 FROM messages WHERE id = ${asked.messageId ?? ""} AND kind = ${ContentType.VOICE}`;
}

async function fetchFile(
  context: Context,
  id: string,
  target: string,
  asked: PictureRequest | FileRequest,
  { signal, isAccepted }: { signal: AbortSignal; isAccepted: boolean },
): Promise<string> {
  const stored = fileFor(context, id);
  if (!stored) throw new Missing();
  const { me } = context; // somebody else may have signed in when the file is here
  const isBesideOwn = !target && isAsSent(asked) && localFile(context, id) !== "";
  const isKept = !target && !isBesideOwn && belongsToPerson(context, asked);
  const wanted = isKept
    ? placeIn(downloadFolderOf(context), safeName(stored.name))
    : target || (isBesideOwn ? sentPlace : cachePlace)(context, stored);
  const isTold = asked.fileCacheType === undefined && asked.isNeedDownloadProgress === true;
  const messageId = asked.fileCacheType === undefined ? (asked.messageId ?? "") : "";
  const checkedAs = asked.fileCacheType === undefined ? (asked.fileCheckMesasgeId ?? messageId) : "";
  let last: Partial<Progress> = { total: stored.size };
  const tell = (
    eventName: "file/onDownloadStart" | "file/onDownloadProgress" | "file/onDownloadFinished",
    isSuccess = false,
  ) => {
    const eventData: FileTransfer = {
      messageId,
      fileId: id,
      current: 0,
      total: stored.size,
      currentTransferBaseValue: 0,
      transferTime: 0,
      progressCounter: 0,
      isP2p: false,
      isSuccess,
      ...last,
    };
    if (isTold) context.push({ eventName, eventData });
  };
  const report = (progress: Progress) => {
    last = progress;
    tell("file/onDownloadProgress");
  };
  tell("file/onDownloadStart");
  try {
    // Pictures are downloaded to be shown at once, so nobody can be asked about a warning.
    const isWarned = isAccepted || asked.fileCacheType === "image";
    const accept = (findings?: FileFindings) =>
      conclude(context, { findings, messageId: checkedAs, isSend: 1, isAccepted: isWarned });
    const path = await download(context, stored, wanted, { report, signal, accept, sparesOthers: isKept });
    if (isKept || target) keepPlace(context, "received", me, id, path);
    if (isKept) noteReceived(context, me, path);
    last = { ...last, current: stored.size };
    tell("file/onDownloadFinished", true);
    return path;
  } catch (error) {
    tell("file/onDownloadFinished");
    warnOfTrouble(context, error);
    throw error;
  }
}

function codeOf(error: unknown): number {
  if (error instanceof Cancelled) return TransferFailure.cancelled;
  if (error instanceof Missing) return TransferFailure.missing;
  return error instanceof Expired ? TransferFailure.expired : TransferFailure.failed;
}
