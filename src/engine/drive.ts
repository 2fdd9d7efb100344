import type { DriveCommands } from "../bridge/commands/drive.ts";
import type { MessageId } from "../bridge/ids.ts";
import { ContentType, MessageFlag } from "../common/codes/message.ts";
import { DriveRefusal } from "../common/codes/serverError.ts";
import { isDriveLink, SERVER_PLACEHOLDER } from "../common/serverHost.ts";
import { i18n } from "../common/translator.ts";
import { Beside, FAILED, Refusal } from "./answers.ts";
import type { Context, Handlers } from "./context.ts";
import { switchValue } from "./data/switches.ts";
import { messagesById } from "./message/records.ts";
import { policy } from "./profile/policies.ts";

export const drive: Handlers<DriveCommands> = {
  "cabora/getCaboraStatus": (_, { organisation }) => ({ isOpen: switchValue(organisation, "isOpenCabora") === true }),

  "cabora/getCustomName": (_, { organisation }) => {
    const name = (key: string, usual: string) => String(switchValue(organisation, key) || usual);
    return new Beside(
      { caboraName: name("caboraName", "Cabora"), notaroName: name("notaroName", "Notaro") },
      undefined,
    );
  },

  // Only whoever got the file in a message is told its key.
  "cabora/fetchForwardInfo": ({ fileId }, context) => {
    const carrier = carrierOf(context, fileId);
    if (!carrier) throw new Refusal(FAILED);
    const { name, size, cabora } = carrier;
    return { name, size, dfsStoreId: carrier.fileId, ...cabora };
  },

  "cabora/checkCaboraFilePermission": ({ storeId }, context) => {
    const isPermissionOk = carrierOf(context, storeId) !== undefined;
    return new Beside({ server_code: isPermissionOk ? 0 : DriveRefusal.deleted }, { isPermissionOk });
  },

  // The switch is read anew with each question.
  "cabora/syncCorpApp": () => {},

  "cabora/openCaboraLink": ({ url }, { organisation, session, push }) => {
    const ownHosts = [SERVER_PLACEHOLDER, policy(organisation, "inner").ip, policy(organisation, "outer").ip];
    const isOurs = isDriveLink(url) && ownHosts.includes(URL.parse(url)?.hostname ?? "");
    if (!session.userId || !isOurs) throw new Refusal(FAILED);
    push({ eventName: "cabora/caboraOpenUrl", eventData: { data: { url } } });
  },

  "conversation/getPreviewFileUrl": ({ fileId }, { organisation, session }) => {
    const viewer = URL.parse(String(switchValue(organisation, "filePreviewUrl") ?? ""));
    if (!session.userId || !viewer || !fileId) throw new Refusal(FAILED);
    viewer.searchParams.set("fileId", fileId);
    return { result: viewer.href };
  },

  // The drive has a program of its own on Windows only.
  "cabora/openCabora": () => {},
  "cabora/openNotaro": () => {},
  "cabora/syncCaboraAutoStartState": () => {},
  "cabora/kelvo_notifyLogout": () => {},
  "cabora/fetchSpaces": noProgram,
  "cabora/fetchDirectory": noProgram,
  "cabora/createDir": noProgram,
  "cabora/saveFileToCabora": noProgram,
  "cabora/saveDocToCabora": noProgram,
  "cabora/openCaboraEx": noProgram,
  "cabora/caboraFileApplyInfo": noProgram,
  "cabora/sendFileApplyPermission": noProgram,
  "cabora/fetchNotaroList": noProgram,
  "cabora/searchNotaro": noProgram,
  "cabora/createNotaro": noProgram,
  "cabora/notaroShare": noProgram,
  "cabora/notaroSession": noProgram,
  "cabora/getZoqDocDefaultStorePath": noProgram,
  "cabora/setZoqDocDefaultStorePath": noProgram,
  "cabora/parseClipboradMessage": noProgram,
  "cabora/tryHandleScheme": noProgram,
};

function noProgram(): never {
  throw new Refusal(FAILED, i18n.t("此电脑未安装云盘"));
}

/** A message in which this person got the file. */
function carrierOf({ organisation, me }: Context, fileId: string) {
  const carriers = organisation.rows<{ id: MessageId }>`
    SELECT id FROM seats JOIN messages USING (room)
    WHERE person = ${me} AND kind = ${ContentType.kContentFileQZTARNZoqDisk}
      AND CASE WHEN json_valid(content) THEN ${fileId} IN (content ->> 'fileId', content ->> '$.cabora.storeId') END`;
  const ids = carriers.map(({ id }) => id);
  const carrier = messagesById(organisation, me, ids).find(({ flag }) => !(flag & MessageFlag.kIsRevoke));
  return carrier && "cabora" in carrier ? carrier : undefined;
}
