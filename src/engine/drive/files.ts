import type { DriveCommands } from "../../bridge/commands/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import { DriveRefusal } from "../../common/codes/serverError.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { levelAt, mayDownload } from "./rights.ts";

type FileCommand = "cabora/checkCaboraFilePermission" | "cabora/fetchForwardInfo";

export interface DriveFile {
  id: string;
  name: string;
  size: number;
  /** The id under which messages store the bytes. Only for people with access. */
  file: string;
}

/** Commands for files in messages. They also work while the drive is switched off. */
export const files: Handlers<Pick<DriveCommands, FileCommand>> = {
  "cabora/checkCaboraFilePermission": ({ storeId }, { organisation, me }) => {
    const known = driveFile(organisation, storeId);
    if (!known) {
      const message = i18n.t("Cabora文件已被所有者删除");
      return new AnswerWithFields({ server_code: DriveRefusal.deleted }, { isPermissionOk: false, message });
    }
    const isPermissionOk = mayDownload(levelAt(organisation, me, known.id));
    const message = isPermissionOk ? "" : i18n.t("没有访问权限");
    return new AnswerWithFields(
      { server_code: isPermissionOk ? 0 : DriveRefusal.forbidden },
      { isPermissionOk, message },
    );
  },

  "cabora/fetchForwardInfo": ({ fileId }, { organisation, me }) => {
    const known = readableDriveFile(organisation, me, fileId);
    if (!known) throw new Refusal(FAILED, i18n.t("没有下载权限"));
    // Messages use one id for the file and its bytes, so it is returned for both.
    const { id, name, size } = known;
    return { name, size, storeId: id, dfsStoreId: id, encryKey: "" };
  },
};

export function driveFile(organisation: Reader, id: string): DriveFile | undefined {
  return organisation.row<DriveFile>`SELECT id, name, size, file FROM drive_items WHERE id = ${id} AND kind = 'file'`;
}

export function readableDriveFile(organisation: Reader, person: UserId, id: string): DriveFile | undefined {
  const known = driveFile(organisation, id);
  return known && mayDownload(levelAt(organisation, person, id)) ? known : undefined;
}
