import { execFile } from "node:child_process";
import { createHash, randomUUID } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { DriveCommands } from "../../bridge/commands/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import { driveCardIn } from "../../common/driveCard.ts";
import { isDriveLink } from "../../common/serverHost.ts";
import { placeIn } from "../../fileSystem/places.ts";
import { AnswerWithFields, FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { switchValue } from "../data/switches.ts";
import { policy } from "../profile/policies.ts";
import { lastingAddress, mayBeSite, SITES, siteAt } from "../sites/addresses.ts";
import { thisUser } from "../sites/machineUsers.ts";
import { storeSecret } from "../sites/signIns.ts";
import { readableDriveFile } from "./files.ts";
import { documentsOf } from "./records.ts";
import { levelAt, mayLook } from "./rights.ts";

type ProgramCommand =
  | "cabora/openCabora"
  | "cabora/openNotaro"
  | "cabora/openCaboraEx"
  | "cabora/parseClipboradMessage"
  | "cabora/tryHandleScheme"
  | "cabora/kelvo_caboraShortcut"
  | "cabora/kelvo_notaroShortcut";

const PAGES = {
  /** `place` is a space or folder, `file` the item in it to highlight. */
  drive: (place = "", file = "") =>
    lastingAddress("drive", `/cgi-bin/disk/index?${new URLSearchParams({ place, ...(file && { file }) })}`),
  documents: () => lastingAddress("drive", "/cgi-bin/doc/index?list=recent"),
};

/** Links of the app scheme that lead into the drive. */
const LINKS = { drive: "dezaziduze://opencabora", documents: "dezaziduze://opennotaro" };

/** Commands that open the drive's pages. They open in browser windows of the client. */
export const program: Handlers<Pick<DriveCommands, ProgramCommand>> = {
  "cabora/openCabora": (_, context) => open(context, PAGES.drive()),
  "cabora/openNotaro": (_, context) => open(context, PAGES.documents()),
  "cabora/openCaboraEx": ({ spaceId, destId, fileId }, context) =>
    open(context, PAGES.drive(destId || spaceId, fileId)),

  "cabora/parseClipboradMessage": ({ clipboradMessage }, { organisation, me }) => {
    const card = driveCardIn(clipboradMessage);
    if (!card) throw new Refusal(FAILED, "", {}, { message: "" });
    const documents = card.documents.flatMap((id) =>
      mayLook(levelAt(organisation, me, id)) ? documentsOf(organisation, me, { id }) : [],
    );
    const files = card.files.flatMap((id) => (readableDriveFile(organisation, me, id) ? { fileId: id } : []));
    return new AnswerWithFields({ message: JSON.stringify({ documents, files }) }, undefined);
  },

  "cabora/tryHandleScheme": ({ url }, context) => {
    const link = url.replace(/^"(.*)"$/, "$1");
    if (link === LINKS.drive) return open(context, PAGES.drive());
    if (link === LINKS.documents) return open(context, PAGES.documents());
    throw new Refusal(FAILED);
  },

  "cabora/kelvo_caboraShortcut": (_, context) => addShortcut(context, "cabora", LINKS.drive),
  "cabora/kelvo_notaroShortcut": (_, context) => addShortcut(context, "notaro", LINKS.documents),
};

export function open({ push }: Pick<Context, "push">, url: string): void {
  push({ eventName: "cabora/caboraOpenUrl", eventData: { data: { url } } });
}

/** Whether an address belongs to a document or a place in the drive of this organisation. */
export async function isOwnDriveLink({ organisation, sites }: Context, url: string): Promise<boolean> {
  if (!isDriveLink(url)) return false;
  if (mayBeSite(url)) return ["drive", "home"].includes(siteAt(url, await sites.port()) ?? "");
  return [policy(organisation, "inner").ip, policy(organisation, "outer").ip].includes(URL.parse(url)?.hostname ?? "");
}

/** The names that the organisation has given to the drive and to online documents. */
export function driveNames(organisation: Reader): { caboraName: string; notaroName: string } {
  const name = (key: string, usual: string) => String(switchValue(organisation, key) || usual);
  return { caboraName: name("caboraName", "Cabora"), notaroName: name("notaroName", "Notaro") };
}

/** Values of the cookies that sign somebody in to the drive's pages. They end with the session of the client. */
export function documentSession({ organisation, session, me }: Context): { sid: string; skey: string; vid: UserId } {
  const sid = randomUUID();
  const visitor = { person: me, session: session.fingerprint ?? "" };
  const scope = { host: SITES.drive.address, user: thisUser() };
  return { sid, skey: storeSecret(organisation, "ticket", scope, visitor, sid), vid: me };
}

/** Puts a shortcut on the desktop. It opens this client with a link to the drive's page. */
function addShortcut(context: Context, which: "cabora" | "notaro", link: string): void {
  const name = driveNames(context.organisation)[`${which}Name`].replace(/[\n\r\\]/g, " ");
  const folder = context.isTrial ? join(context.dataDir, "desktop") : desktopFolder();
  const entry = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${name}`,
    `Exec=xdg-open ${link}`,
    "Icon=folder-remote",
    "",
  ];
  mkdirSync(folder, { recursive: true });
  const file = placeIn(folder, `kelvo-${which}.desktop`);
  writeFileSync(file, entry.join("\n"), { mode: 0o755 });
  // Xfce asks before it starts what nobody has declared as trusted. Other desktops may lack the program, and need none.
  const checksum = createHash("sha256").update(entry.join("\n")).digest("hex");
  execFile("gio", ["set", "-t", "string", file, "metadata::xfce-exe-checksum", checksum], () => {});
}

function desktopFolder(): string {
  const config = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
  try {
    const named = /^XDG_DESKTOP_DIR="(.+)"$/m.exec(readFileSync(join(config, "user-dirs.dirs"), "utf8"));
    if (named?.[1]) return named[1].replace("$HOME", homedir());
  } catch {
    // The system has no folder for the desktop.
  }
  return join(homedir(), "Desktop");
}
