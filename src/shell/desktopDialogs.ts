import { spawn } from "node:child_process";
import { once } from "node:events";
import { homedir } from "node:os";
import { basename, dirname, resolve } from "node:path";
import { text } from "node:stream/consumers";
import { fileURLToPath } from "node:url";
import type { Variant } from "dbus-native";
import type { FileFilter, MessageBoxOptions } from "../bridge/fileDialogs.ts";
import { i18n } from "../common/translator.ts";
import { type DesktopBus, openBus } from "./desktopBus.ts";
import { askPortal, PORTAL } from "./desktopPortal.ts";
import type { FileQuestion } from "./types.ts";
import { utf8Environment } from "./utf8Environment.ts";
import type { XWindow } from "./xConnection.ts";

const FILE_CHOOSER = "org.freedesktop.portal.FileChooser";
const CHOSEN = 0;
const TURNED_DOWN = 1;
const GLOB = 0;

/**
 * Before this version the chooser ignores in which folder files are to be looked for, and each dialog begins at those used
 * last. Only the one for saving takes a folder in all versions.
 */
const CHOOSES_IN_FOLDER = 4;

const TITLES = { files: "选择文件", folder: "选择文件夹", save: "另存为" };

let lastFolder = homedir();

/** Opens the desktop's file dialog in front of the window `parent`. The result is empty when the person cancels it. */
export async function askForFiles(question: FileQuestion, parent: XWindow): Promise<string[]> {
  const { kind, title = i18n.t(TITLES[kind]), path = "", multiple = false, filters = [] } = question;
  const { signal = new AbortController().signal } = question;
  const asked = { kind, title, path: resolve(lastFolder, path), multiple, filters, signal };
  const bus = await openBus("session");
  const version = bus && (await fileChooserOf(bus));
  const isInFolder = version !== undefined && (version >= CHOOSES_IN_FOLDER || kind === "save");
  const chosen = await (bus && isInFolder ? askFileChooser(bus, asked, parent) : askZenity(asked, parent));
  if (chosen[0]) lastFolder = kind === "folder" ? chosen[0] : dirname(chosen[0]);
  return chosen;
}

/** Whether the desktop offers its file chooser to programs. */
export async function isFileChooserOffered(): Promise<boolean> {
  const bus = await openBus("session");
  return bus !== undefined && (await fileChooserOf(bus)) !== undefined;
}

/** The version of the desktop's file chooser. Some desktops have the portal but no program behind it that shows dialogs. */
async function fileChooserOf(bus: DesktopBus): Promise<number | undefined> {
  const question = { ...PORTAL, interface: "org.freedesktop.DBus.Properties" };
  const asked = { ...question, member: "Get", signature: "ss", body: [FILE_CHOOSER, "version"] };
  return bus.call(asked).then(
    ([version]) => (version as Variant<number>).value,
    () => undefined,
  );
}

async function askFileChooser(bus: DesktopBus, question: Required<FileQuestion>, parent: XWindow): Promise<string[]> {
  const { Variant } = await import("dbus-native");
  const { kind, title, multiple, path, filters, signal } = question;
  const folder = kind === "save" ? dirname(path) : path;
  const options = {
    multiple: new Variant("b", multiple),
    directory: new Variant("b", kind === "folder"),
    current_folder: new Variant("ay", Buffer.from(`${folder}\0`)),
    ...(kind === "save" && { current_name: new Variant("s", basename(path)) }),
    ...(filters.length > 0 && {
      filters: new Variant(
        "a(sa(us))",
        filters.map((filter) => [filter.name, patterns(filter).map((pattern) => [GLOB, pattern])]),
      ),
    }),
  };

  const body = [`x11:${parent.toString(16)}`, title, options];
  const member = kind === "save" ? "SaveFile" : "OpenFile";
  const answer = await askPortal(bus, { interface: FILE_CHOOSER, member, signature: "ssa{sv}", body }, signal);
  return ((answer?.uris?.value ?? []) as string[]).map((uri) => fileURLToPath(uri));
}

/** Separates the chosen paths. No path contains two slashes in a row. */
const BETWEEN_PATHS = "//";

async function askZenity(question: Required<FileQuestion>, parent: XWindow): Promise<string[]> {
  const { kind, title, multiple, path, filters, signal } = question;
  const args = [
    "--file-selection",
    `--title=${title}`,
    `--filename=${kind === "save" ? path : `${path}/`}`,
    `--separator=${BETWEEN_PATHS}`,
    ...(multiple ? ["--multiple"] : []),
    ...(kind === "folder" ? ["--directory"] : []),
    ...(kind === "save" ? ["--save", "--confirm-overwrite"] : []),
    ...filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter).join(" ")}`),
  ];
  const chosen = await zenity(parent, args, signal);
  return chosen ? chosen.split(BETWEEN_PATHS) : [];
}

/**
 * Shows a question and returns the number of the pressed button. Closing the box counts as the last button, which
 * should be the one that refuses.
 */
export async function askWithButtons(question: MessageBoxOptions, parent: XWindow): Promise<number> {
  const { title = "", message, buttons = [i18n.t("确定")] } = question;
  const pressed = await zenity(parent, [
    "--question",
    "--no-markup",
    "--switch",
    `--title=${title}`,
    `--text=${message}`,
    ...buttons.map((button) => `--extra-button=${button}`),
  ]);
  const button = buttons.indexOf(pressed);
  return button < 0 ? buttons.length - 1 : button;
}

/** Shows a message that stays open after the client has ended. */
export function showLastWords(title: string, message: string): void {
  const args = ["--error", "--no-markup", "--width=420", `--title=${title}`, `--text=${message}`];
  spawn("zenity", args, { detached: true, stdio: "ignore", env: utf8Environment() })
    .on("error", () => {})
    .unref();
}

/** Runs Zenity and returns its output without the final line break. */
async function zenity(parent: XWindow, args: string[], signal?: AbortSignal): Promise<string> {
  if (signal?.aborted) return "";
  const dialog = spawn("zenity", [`--attach=${parent}`, "--modal", ...args], {
    stdio: ["ignore", "pipe", "ignore"],
    // A Wayland window could not be attached to ours and might open behind it.
    env: { ...utf8Environment(), GDK_BACKEND: "x11" },
  });
  const end = () => dialog.kill();
  process.once("exit", end); // the dialog closes with the client
  signal?.addEventListener("abort", end);
  const [output, [code]] = await Promise.all([text(dialog.stdout), once(dialog, "close")]).finally(() => {
    process.off("exit", end);
    signal?.removeEventListener("abort", end);
  });
  if (signal?.aborted) return "";
  if (code !== CHOSEN && code !== TURNED_DOWN) throw new Error(`zenity has failed with ${code}`);
  return output.replace(/\n$/, "");
}

/** The patterns of a filter, in small and in capital letters. */
function patterns({ extensions }: FileFilter): string[] {
  return extensions.flatMap((extension) =>
    extension === "*" ? ["*"] : [`*.${extension.toLowerCase()}`, `*.${extension.toUpperCase()}`],
  );
}

const PICTURES = ["jpg", "jpeg", "png", "gif", "bmp", "webp"];

/**
 * The filters for a file field of a page, from its `accept` attribute. For types without known extensions all files can
 * be chosen.
 */
export function filtersOf(accept: string): FileFilter[] {
  const kinds = accept
    .split(",")
    .map((kind) => kind.trim())
    .filter(Boolean);
  const extensions = kinds.flatMap((kind) =>
    kind === "image/*" ? PICTURES : kind.startsWith(".") ? kind.slice(1) : "*",
  );
  return extensions.length > 0 ? [{ name: accept === "image/*" ? i18n.t("图片") : kinds.join(" "), extensions }] : [];
}
