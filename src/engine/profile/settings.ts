/*
 * Answers the commands for a person's settings: general ones, message display, important contacts,
 * remote assistance and breaks. General settings are stored per installation and person as a
 * partial record of changes, and a read lays that record over defaults, some of which come from
 * the organisation's switches. The other personal settings go through personalValue and
 * setPersonalValue, while the language is remembered for the installation without a person. The
 * general and message handlers write first and read afterwards, so their answer already contains
 * the change.
 */
import { mkdirSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { SettingsCommands } from "../../bridge/commands/profileSettings.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { GeneralSetting } from "../../bridge/settings.ts";
import { i18n } from "../../common/translator.ts";
import { placeIn } from "../../fileSystem/places.ts";
import type { Context, Handlers } from "../context.ts";
import { switchValue } from "../data/switches.ts";
import { recall, remember } from "./facts.ts";
import { personalValue, setPersonalValue } from "./personal.ts";

/** Name of the client's folder in the downloads. */
const PACKAGE_NAME = "dezaziduze";

type GeneralOperation = SettingsCommands["profile/OperationGeneralSetting"]["args"]["operation"];

/**
 * Names the one field an operation may change. Other values sent along are ignored.
 */
const CHANGED_BY: Record<Exclude<GeneralOperation, "get">, keyof GeneralSetting> = {
  modifyAutoStart: "isAutoStart",
  modifyAutoLogin: "isAutoLogin",
  modifyCloseExit: "isCloseExit",
  modifyLeftBubleMode: "isLeftBubleMode",
  modifyFontSize: "fontSize",
  modifyFileDownloadPath: "fileDownloadPath",
  modifyAutoDownload: "isAutoDownload",
  modifyAutoDownloadSize: "autoDownloadSize",
};

type PersonalCommand =
  | "profile/OperationGeneralSetting"
  | "profile/OperationMessageSetting"
  | "profile/OperationImportantContacts"
  | "profile/getPackageName"
  | "profile/setPreferedLanguage"
  | "profile/isOpenRemoteAssist"
  | "profile/setOpenRemoteAssist"
  | "profile/rest"
  | "profile/isResting"
  | "profile/activeMainWindow";

export const settings: Handlers<Pick<SettingsCommands, PersonalCommand>> = {
  "profile/OperationGeneralSetting": ({ operation, ...values }, context) => {
    const { installation, me } = context;
    if (operation !== "get") {
      const field = CHANGED_BY[operation];
      const own = recall(installation, "generalSetting", me);
      // Merges into the earlier record, since storing the new field alone would lose previous
      // changes. On the first change there is no record, and spreading undefined adds nothing.
      remember(installation, "generalSetting", { ...own, [field]: values[field] }, me);
    }
    return generalSetting(context);
  },

  "profile/OperationMessageSetting": ({ operation, isShowTips, isShowSummary }, context) => {
    // A missing flag is stored as false, because only a literal true counts.
    if (operation === "modifyShowMessageTips") setPersonalValue(context, "isShowTips", isShowTips === true);
    if (operation === "modifyShowMessage") setPersonalValue(context, "isShowSummary", isShowSummary === true);
    return {
      isShowTips: personalValue(context, "isShowTips"),
      isShowSummary: personalValue(context, "isShowSummary"),
      containExternalImportantContact: hasImportantOutsider(context),
    };
  },

  "profile/OperationImportantContacts": ({ operation, userIds = [] }, context) => {
    const before = personalValue(context, "importantContacts");
    // Works out the result of each operation and picks one. With [A, B] stored and [B, C] sent,
    // add gives [A, B, C], delete gives [A] and update gives [B, C].
    const userIdList = { get: before, query: before, update: userIds, ...changed(before, userIds) }[operation];
    // Compares references: get and query hand back the stored array itself and write nothing,
    // while add and delete build a new array and so write even if its content is equal.
    if (userIdList !== before) setPersonalValue(context, "importantContacts", userIdList);
    // A query is about the first id only, and without one it answers false.
    const [asked] = userIds;
    return {
      userIdList,
      ...(operation === "query" && { isImportantContact: asked !== undefined && before.includes(asked) }),
    };
  },

  "profile/getPackageName": () => ({ packageName: PACKAGE_NAME }),

  "profile/setPreferedLanguage": ({ lang }, { installation }) => {
    i18n.locale = lang;
    remember(installation, "language", lang);
  },

  "profile/isOpenRemoteAssist": (_, context) => ({ isOpen: personalValue(context, "allowsRemoteAssistance") }),

  "profile/setOpenRemoteAssist": ({ isOpen }, context) => setPersonalValue(context, "allowsRemoteAssistance", isOpen),

  "profile/rest": ({ state }, context) => {
    // Has to be read before the new state is stored, or the comparison below would find no change.
    // Moving between two states that both count as resting sends no push.
    const wasResting = isResting(context);
    setPersonalValue(context, "breakState", state);
    if (isResting(context) === wasResting) return;
    const push = { eventName: "profile/restStateChange", eventData: { isResting: !wasResting } } as const;
    context.organisation.commit((change) => change.announce("pushTo", { userIds: [context.me], push }));
  },

  "profile/isResting": (_, context) => ({ isResting: isResting(context) }),

  "profile/activeMainWindow": () => undefined,
};

/** What this person has changed in the settings on this machine. */
export function ownDownloadSettings({ installation, session }: Context): Partial<GeneralSetting> {
  // Uses the session's own userId, so with nobody signed in the result is an empty object.
  return (session.userId && recall(installation, "generalSetting", session.userId)) || {};
}

/**
 * The order of the spread is the rule here. Defaults come first, the person's changes replace
 * them, and the fields after the changes are computed afresh, so a stored value cannot override
 * them. With { fontSize: 2 } stored, fontSize is 2 and the rest keeps its defaults.
 */
function generalSetting(context: Context): Required<GeneralSetting> {
  const { installation, organisation, me, dataDir } = context;
  const own = recall(installation, "generalSetting", me) ?? {};
  const isAutoDownloadFromAdmin = switchValue(organisation, "qz244_download_files_automatically") === true;
  return {
    isAutoStart: true,
    isAutoLogin: true,
    isCloseExit: false,
    isShowRemote: false,
    isLeftBubleMode: false,
    fontSize: 0,
    fileDownloadPath: join(context.isTrial ? dataDir : downloadFolder(), PACKAGE_NAME),
    isAutoDownload: isAutoDownloadFromAdmin,
    autoDownloadSize: Number(switchValue(organisation, "autoDownloadSize")),
    ...own,
    isAutoDownloadFromAdmin,
    isExistAutoDownloadFileSetting: own.autoDownloadSize !== undefined,
    basePath: dataDir,
    dataPath: existing(placeIn(dataDir, "people", me)),
    logPath: existing(join(dataDir, "log")),
  };
}

/** The folder for this person's downloads. */
export function downloadFolderOf(context: Context): string {
  // Builds the complete settings, so it also creates the person's data folder and the log folder,
  // though not the download folder.
  return generalSetting(context).fileDownloadPath;
}

/**
 * Creates missing parents too and accepts a folder that is already there. If it cannot be created,
 * the error reaches the caller.
 */
function existing(folder: string): string {
  mkdirSync(folder, { recursive: true });
  return folder;
}

/** The desktop's downloads folder, whose name depends on the language. */
function downloadFolder(): string {
  // An empty variable counts as unset, hence || rather than ??.
  const config = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
  try {
    // The m flag lets ^ and $ match at single lines, so a line commented out with # is passed
    // over.
    const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(readFileSync(join(config, "user-dirs.dirs"), "utf8"));
    // For a home of /home/anna, "$HOME/Downloads" becomes /home/anna/Downloads.
    if (named?.[1]) return named[1].replace("$HOME", homedir());
  } catch {
    // The desktop has no setting for it.
  }
  // Reached when the file cannot be read as well as when it has no matching line.
  return join(homedir(), "Downloads");
}

function changed(before: UserId[], userIds: UserId[]): { add: UserId[]; delete: UserId[] } {
  // A Set keeps the first occurrence, so known contacts stay in place, new ones go to the end and
  // duplicates vanish.
  return {
    add: [...new Set([...before, ...userIds])],
    delete: before.filter((userId) => !userIds.includes(userId)),
  };
}

function hasImportantOutsider(context: Context): boolean {
  const { organisation, me } = context;
  // The join drops ids that are not in people, and an empty list yields no row and therefore
  // false.
  return Boolean(organisation.row`
    SELECT 1 FROM json_each(${JSON.stringify(personalValue(context, "importantContacts"))}) AS important
    JOIN people ON people.id = important.value WHERE company <> (SELECT company FROM people WHERE id = ${me})`);
}

function isResting(context: Context): boolean {
  return personalValue(context, "breakState") !== "restNone";
}
