/*
 * Builds the one table through which the client's drive commands reach their handlers. Short
 * commands are answered here from the context, while the larger groups come from sibling modules
 * and are spread in at the end. Reading, saving and program commands first pass through a wrapper
 * that checks the organisation's drive switch on each call; the other groups are spread in as they
 * are.
 */
import type { DriveCommands } from "../../bridge/commands/drive.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, type CommandTable, FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { switchValue } from "../data/switches.ts";
import { policy } from "../profile/policies.ts";
import { applying } from "./applications.ts";
import { reading } from "./content.ts";
import { driveFile, files } from "./files.ts";
import { documentSession, driveNames, isOwnDriveLink, open, program } from "./program.ts";
import { answering } from "./questions.ts";
import { levelAt, mayLook } from "./rights.ts";
import { saving } from "./saving.ts";
import { driveNews, isDriveSwitchedOn } from "./state.ts";

/**
 * Later entries win: a command name repeated in a spread group replaces the handler written above
 * it.
 */
export const drive: Handlers<DriveCommands> = {
  "cabora/getCaboraStatus": (_, { organisation }) => ({ isOpen: isDriveSwitchedOn(organisation) }),
  "cabora/syncCorpApp": (_, context) => driveNews(context).forEach(context.push),
  "cabora/getCustomName": (_, { organisation }) => new AnswerWithFields(driveNames(organisation), undefined),

  "cabora/openCaboraLink": async ({ url, discussId, conversationId }, context) => {
    if (!context.session.userId || !(await isOwnDriveLink(context, url))) throw new Refusal(FAILED);
    if (!discussId) return open(context, url);
    // Parsing the address lets `set` encode both values and replace parameters of the same name
    // that the link already carries.
    const address = new URL(url);
    address.searchParams.set("mainid", discussId);
    address.searchParams.set("conversationid", conversationId ?? "");
    open(context, address.href);
  },

  "cabora/notaroSession": (_, context) => ({
    ...documentSession(context),
    corpId: policy(context.organisation, "home"),
  }),

  "conversation/getPreviewFileUrl": ({ fileId }, { organisation, session }) => {
    // `URL.parse` returns null for a malformed address instead of throwing, so a bad setting ends
    // in the refusal below.
    const viewer = URL.parse(String(switchValue(organisation, "filePreviewUrl") ?? ""));
    if (!session.userId || !viewer || !fileId) throw new Refusal(FAILED);
    // Rights are compared only for ids that `driveFile` finds; other ids skip this check.
    if (driveFile(organisation, fileId) && !mayLook(levelAt(organisation, session.userId, fileId))) {
      throw new Refusal(FAILED, i18n.t("没有访问权限"));
    }
    // Other query parameters of the configured viewer address stay in place.
    viewer.searchParams.set("fileId", fileId);
    return { result: viewer.href };
  },

  // Nothing to do: the drive's pages are part of this client, so no other program has to be installed or started.
  "cabora/kelvo_checkCaboraInstalled": () => {},
  "cabora/syncCaboraAutoStartState": () => {},
  "cabora/kelvo_notifyLogout": () => {},

  ...files,
  ...applying,
  ...answering,
  ...whileSwitchedOn(reading),
  ...whileSwitchedOn(saving),
  ...whileSwitchedOn(program),
};

/**
 * Refuses these commands while the organisation has the drive switched off. Cards and documents in messages do not need
 * them.
 */
function whileSwitchedOn<Table extends CommandTable<Table>>(handlers: Handlers<Table>): Handlers<Table> {
  const guarded = Object.entries<Handlers<Table>[keyof Table]>(handlers).map(([name, handler]) => [
    name,
    (args: Table[keyof Table]["args"], context: Context) => {
      // Tested when the command runs, not when the table is built, so switching the drive off or
      // on takes effect with the next command.
      if (!isDriveSwitchedOn(context.organisation)) throw new Refusal(FAILED, i18n.t("本单位已停用云盘"));
      return handler(args, context);
    },
  ]);
  return Object.fromEntries(guarded);
}
