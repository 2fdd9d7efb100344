import type { DriveCommands } from "../../bridge/commands/drive.ts";
import { isDriveLink, SERVER_PLACEHOLDER } from "../../common/serverHost.ts";
import { i18n } from "../../common/translator.ts";
import { Beside, type CommandTable, FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { switchValue } from "../data/switches.ts";
import { policy } from "../profile/policies.ts";
import { mayBeSite, siteAt } from "../sites/addresses.ts";
import { reading } from "./content.ts";
import { files } from "./files.ts";

export const drive: Handlers<DriveCommands> = {
  "cabora/getCaboraStatus": (_, context) => ({ isOpen: isOpen(context) }),

  "cabora/getCustomName": (_, { organisation }) => {
    const name = (key: string, usual: string) => String(switchValue(organisation, key) || usual);
    return new Beside(
      { caboraName: name("caboraName", "Cabora"), notaroName: name("notaroName", "Notaro") },
      undefined,
    );
  },

  ...files,

  // The switch is read anew with each question.
  "cabora/syncCorpApp": () => {},

  "cabora/openCaboraLink": async ({ url }, { organisation, session, sites, push }) => {
    const ownHosts = [SERVER_PLACEHOLDER, policy(organisation, "inner").ip, policy(organisation, "outer").ip];
    const isSite = async () => mayBeSite(url) && siteAt(url, await sites.port()) === "drive";
    const isOurs = isDriveLink(url) && (ownHosts.includes(URL.parse(url)?.hostname ?? "") || (await isSite()));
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
  "cabora/createDir": noProgram,
  "cabora/saveFileToCabora": noProgram,
  "cabora/saveDocToCabora": noProgram,
  "cabora/openCaboraEx": noProgram,
  "cabora/caboraFileApplyInfo": noProgram,
  "cabora/sendFileApplyPermission": noProgram,
  "cabora/createNotaro": noProgram,
  "cabora/notaroShare": noProgram,
  "cabora/notaroSession": noProgram,
  "cabora/getZoqDocDefaultStorePath": noProgram,
  "cabora/setZoqDocDefaultStorePath": noProgram,
  "cabora/parseClipboradMessage": noProgram,
  "cabora/tryHandleScheme": noProgram,
  "cabora/kelvo_caboraShortcut": noProgram,
  "cabora/kelvo_notaroShortcut": noProgram,
  "cabora/kelvo_selectContacts": noProgram,
  "cabora/kelvo_selectContactsForMVDrive": noProgram,
  "cabora/kelvo_forwardDocumentsToKelvo": noProgram,
  "cabora/kelvo_showForwardDialogForNotaros": noProgram,
  "cabora/kelvo_onDiscussWindowClose": () => {},
  "cabora/kelvo_onDiscussWindowHide": () => {},
  "cabora/kelvo_checkCaboraInstalled": (_, { hasDriveProgram }) => {
    if (!hasDriveProgram) noProgram();
  },
  ...forProgram(reading),
};

/** Whether the drive's program is there, and the organisation wants it to be used. */
const isOpen = ({ organisation, hasDriveProgram }: Context) =>
  hasDriveProgram && switchValue(organisation, "isOpenCabora") === true;

/** Only the drive's program can do these. */
function forProgram<Table extends CommandTable<Table>>(handlers: Handlers<Table>): Handlers<Table> {
  const guarded = Object.entries<Handlers<Table>[keyof Table]>(handlers).map(([name, handler]) => [
    name,
    (args: Table[keyof Table]["args"], context: Context) => (isOpen(context) ? handler(args, context) : noProgram()),
  ]);
  return Object.fromEntries(guarded);
}

function noProgram(): never {
  throw new Refusal(FAILED, i18n.t("此电脑未安装云盘"));
}
