import type { DriveContentCommands } from "../../bridge/commands/drive.ts";
import type { DriveSaving } from "../../bridge/drive.ts";
import type { MessageRecord } from "../../bridge/message.ts";
import { MessageFlag } from "../../common/codes/message.ts";
import { DocumentRefusal } from "../../common/codes/serverError.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import { organisationTime } from "../clock.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { storedFile } from "../message/files.ts";
import { messagesById, type Stores } from "../message/records.ts";
import { plainName } from "../names.ts";
import { documentFolder } from "./content.ts";
import { addDocument, documentWith } from "./documents.ts";
import { driveFile, readableDriveFile } from "./files.ts";
import { addItem, type Place } from "./items.ts";
import { DOCUMENT_TYPE, documentAddress, itemWith } from "./records.ts";
import { CAPACITY, folderFor, levelAt, mayEdit, mayLook } from "./rights.ts";

type SavingCommand =
  | "cabora/createDir"
  | "cabora/saveFileToCabora"
  | "cabora/saveDocToCabora"
  | "cabora/createNotaro"
  | "cabora/getZoqDocDefaultStorePath"
  | "cabora/setZoqDocDefaultStorePath";

const LONGEST_NAME = 200;

export const saving: Handlers<Pick<DriveContentCommands, SavingCommand>> = {
  "cabora/createDir": ({ name, fatherId }, { organisation, me }) => {
    const given = plainName(String(name)).trim();
    if (!given || given.length > LONGEST_NAME) throw new Refusal(FAILED, i18n.t("文件夹名称有误"));
    const item = organisation.commit((change) => {
      const place = placeFor(change, { me }, fatherId);
      return itemWith(change, addItem(change, me, place, { kind: "folder", name: given }, organisationTime(change)))!;
    });
    return new AnswerWithFields({ item }, undefined);
  },

  "cabora/saveFileToCabora": ({ fatherId, ...asked }, { organisation, installation, me }) => {
    organisation.commit((change) => {
      const place = placeFor(change, { me }, fatherId);
      const found = fileIn({ organisation: change, installation, me }, asked);
      refuseWhenFull(change, place, found.size);
      addItem(change, me, place, { kind: "file", ...found }, organisationTime(change));
    });
    return new AnswerWithFields({ message: "" }, undefined);
  },

  "cabora/saveDocToCabora": ({ fatherId, docId }, { organisation, me }) => {
    organisation.commit((change) => {
      const place = placeFor(change, { me }, fatherId);
      const document = documentWith(change, docId);
      if (!document) throw new Refusal(DocumentRefusal.deleted, i18n.t("文档已被删除"));
      if (!mayLook(levelAt(change, me, docId))) throw new Refusal(DocumentRefusal.forbidden, i18n.t("没有访问权限"));
      if (change.row`SELECT 1 FROM drive_items WHERE parent = ${place.folder} AND document = ${docId}`) {
        throw new Refusal(DocumentRefusal.isThere, i18n.t("文档已在此文件夹中"));
      }
      const item = { kind: "document", name: document.title, document: docId } as const;
      addItem(change, me, place, item, organisationTime(change));
    });
    return new AnswerWithFields({ message: "" }, undefined);
  },

  "cabora/createNotaro": (_, context) => {
    const { organisation, me, push } = context;
    const { id, type, shareCode } = organisation.commit((change) => {
      const given = { type: DOCUMENT_TYPE.text, title: i18n.t("未命名文档") };
      const place = placeFor(change, context, documentFolder(context));
      return documentWith(change, addDocument(change, me, place, given, organisationTime(change)))!;
    });
    push({ eventName: "cabora/caboraOpenUrl", eventData: { data: { url: documentAddress(id, type, shareCode) } } });
    return new AnswerWithFields({ message: "" }, undefined);
  },

  "cabora/getZoqDocDefaultStorePath": (_, context) => {
    const { organisation, me } = context;
    const chosen = organisation.row<{ path: string }>`
      SELECT path FROM document_folders WHERE person = ${me} AND folder = ${documentFolder(context)}`;
    return { path: chosen?.path ?? i18n.t("我的空间") };
  },

  "cabora/setZoqDocDefaultStorePath": ({ folder_id, folder_path }, context) => {
    const { organisation, me } = context;
    organisation.commit((change) => {
      const { folder } = placeFor(change, context, folder_id);
      // The path begins with the name of the space.
      const path = folder_path.slice(folder_path.indexOf(":") + 1);
      change.run`INSERT OR REPLACE INTO document_folders (person, folder, path) VALUES (${me}, ${folder}, ${path})`;
    });
  },
};

function placeFor(organisation: Reader, { me }: Pick<Context, "me">, folder: string): Place {
  return { space: folderFor(organisation, me, folder, mayEdit), folder };
}

interface Found {
  name: string;
  size: number;
  file: string;
}

/** The file of a message. Its bytes are shared, and stay when the message is deleted. */
function fileIn(asking: Stores & Pick<Context, "me">, { messageId, fileId }: DriveSaving): Found {
  const { organisation, me } = asking;
  const [message] = messagesById(asking, me, [messageId]);
  if (!message || message.flag & MessageFlag.kIsRevoke) throw new Refusal(FAILED, i18n.t("消息不存在"));
  if (!fileId || idIn(message) !== fileId) throw new Refusal(FAILED, i18n.t("文件不存在"));
  if (driveFile(organisation, fileId)) {
    const known = readableDriveFile(organisation, me, fileId);
    if (!known) throw new Refusal(FAILED, i18n.t("没有访问权限"));
    return known;
  }
  const stored = storedFile(organisation, fileId);
  const hasBytes = organisation.row`SELECT 1 FROM file_parts WHERE file = ${fileId} AND place = 0`;
  if (!stored || (stored.size > 0 && !hasBytes)) throw new Refusal(FAILED, i18n.t("文件已过期"));
  const name = "name" in message ? message.name : "";
  return { name: plainName(name || stored.name), size: stored.size, file: fileId };
}

function idIn(message: MessageRecord): string | undefined {
  if ("videoId" in message) return message.videoId;
  if ("fileId" in message) return message.fileId;
  return "url" in message ? message.url : undefined;
}

function refuseWhenFull(change: Change, { space }: Place, size: number): void {
  const { used } = change.row<{ used: number }>`
    SELECT coalesce(sum(size), 0) AS used FROM drive_items WHERE space = ${space}`!;
  if (used + size > CAPACITY.space) throw new Refusal(FAILED, i18n.t("云盘空间不足"));
}
