import { existsSync } from "node:fs";
import { mkdir, rm, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute } from "node:path";
import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { FileContent, FileFindings, MessageContent, PictureContent, VideoContent } from "../../bridge/message.ts";
import type { FileTransfer } from "../../bridge/pushes.ts";
import { ContentType } from "../../common/codes/message.ts";
import { pack, TooLarge } from "../../fileSystem/packing.ts";
import { placeIn } from "../../fileSystem/places.ts";
import type { Report } from "../../fileSystem/progress.ts";
import type { Context } from "../context.ts";
import { conclude } from "./fileCheck.ts";
import { largestUploadFor } from "./fileLimits.ts";
import { keepPlace } from "./filePlaces.ts";
import { type StoredFile, upload } from "./files.ts";

type Uploaded = PictureContent | FileContent | VideoContent;

export function needsUpload(content: MessageContent): content is Uploaded {
  return "path" in content && content.path !== "" && content.url === "";
}

interface Options {
  /** Somebody else may have signed in when the upload ends. */
  sender: UserId;
  signal: AbortSignal;
  /** The sender has accepted a warning of the safety check. */
  isAccepted: boolean;
  /** Called when a folder is packed. Links are not sent, because they may lead to files that nobody wants to send. */
  leftOut: (linkCount: number) => void;
}

/** Uploads the files of a message. Returns the content with their ids in place of paths. */
export async function uploaded(
  context: Context,
  messageId: MessageId,
  content: Uploaded,
  { sender, signal, isAccepted, leftOut }: Options,
): Promise<MessageContent> {
  /** Pushes progress to the sending client while `work` runs, and the id of the file at the end. */
  async function told<Done extends StoredFile | void>(
    step: "Compress" | "Upload",
    work: (report: Report) => Promise<Done>,
  ) {
    let state: FileTransfer = {
      messageId,
      fileId: "",
      current: 0,
      total: content.size,
      isP2p: false,
      isSuccess: false,
      currentTransferBaseValue: 0,
      transferTime: 0,
      progressCounter: 0,
    };
    context.push({ eventName: `file/on${step}Start`, eventData: state });
    const done = await work((progress) => {
      state = { ...state, ...progress };
      context.push({ eventName: `file/on${step}Progress`, eventData: state });
    });
    const eventData = { ...state, current: state.total, isSuccess: true, fileId: done?.id ?? "" };
    context.push({ eventName: `file/on${step}Finished`, eventData });
    return done;
  }
  const send = (path: string, name: string) =>
    told("Upload", async (report) => {
      const isFile = "fileId" in content;
      if (isFile && (await stat(path)).size > largestUploadFor(context.organisation, messageId))
        throw new TooLarge(name);
      const accept = (findings?: FileFindings) => conclude(context, { findings, messageId, isSend: 0, isAccepted });
      return upload(context, path, name, { report, signal, accept });
    });

  async function sendPacked(): Promise<StoredFile> {
    const packed = placeIn(context.dataDir, "packing", `${messageId}.zip`);
    try {
      await mkdir(dirname(packed), { recursive: true });
      await told("Compress", async (report) => {
        const { linkCount, hasChanged } = await pack(content.path, packed, report, signal);
        if (hasChanged) throw new Error("A file has changed while its folder was packed");
        leftOut(linkCount);
      });
      return await send(packed, `${content.name}.zip`);
    } finally {
      await rm(packed, { force: true });
    }
  }

  const isFolder = content.contentType === ContentType.CONTENT_FLODER;
  const file = await (isFolder ? sendPacked() : send(content.path, content.name));
  keepPlace(context, "sent", sender, file.id, content.path);
  return {
    ...content,
    size: file.size,
    url: file.id,
    ...idField(content, file.id),
    ...("previewImgUrl" in content && { previewImgUrl: await uploadPreview(context, sender, content.previewImgUrl) }),
  };
}

/** Uploads the preview picture of a video, which was made on this machine. */
async function uploadPreview(context: Context, sender: UserId, path: string): Promise<string> {
  if (!isAbsolute(path) || !existsSync(path)) return path;
  const { id } = await upload(context, path, basename(path));
  keepPlace(context, "sent", sender, id, path);
  return id;
}

function idField(content: Uploaded, id: string): object {
  if (content.contentType === ContentType.VIDEO) return { videoId: id };
  return "fileId" in content ? { fileId: id } : {};
}
