import type {
  DialogCall,
  DialogResult,
  OpenDialogOptions,
  OpenDialogResult,
  SaveDialogOptions,
  SaveDialogResult,
} from "../bridge/fileDialogs.ts";
import { SENT_PICTURES } from "../common/sentPictures.ts";
import { i18n } from "../common/translator.ts";
import type { ShellDialogs, ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";

const pictures = () => ({ name: i18n.t("图片"), extensions: SENT_PICTURES });

/**
 * Shows the desktop's dialogs for pages. Returns the set of all files and folders that the person has chosen in them,
 * which later choices add to.
 */
export function serveDialogs(
  table: RequestTable,
  dialogs: ShellDialogs,
  mainWindow: () => ShellWindow | undefined,
): Set<string> {
  const chosen = new Set<string>();

  const askForFiles: ShellDialogs["askForFiles"] = async (window, question) => {
    const paths = await dialogs.askForFiles(window, question);
    for (const path of paths) chosen.add(path);
    return paths;
  };

  async function showOpenDialog(window: ShellWindow, options: OpenDialogOptions): Promise<OpenDialogResult> {
    const { title, defaultPath, filters, properties = [] } = options;
    const filePaths = await askForFiles(window, {
      kind: properties.includes("openDirectory") ? "folder" : "files",
      multiple: properties.includes("multiSelections"),
      title,
      path: defaultPath,
      filters,
    });
    return { canceled: filePaths.length === 0, filePaths };
  }

  async function showSaveDialog(window: ShellWindow, options: SaveDialogOptions): Promise<SaveDialogResult> {
    const { title, defaultPath, filters } = options;
    const [filePath = ""] = await askForFiles(window, { kind: "save", title, path: defaultPath, filters });
    return { canceled: filePath === "", filePath };
  }

  async function run(window: ShellWindow, { mothed, param }: DialogCall): Promise<DialogResult | undefined> {
    switch (mothed) {
      case "showOpenDialog":
        return showOpenDialog(window, param);
      case "showSaveDialog":
        return showSaveDialog(window, param);
      case "showMessageBox":
        return { response: await dialogs.askWithButtons(window, param) };
      default:
        return undefined;
    }
  }

  table.answer({
    show_save_dailog: ({ window }, options) => showSaveDialog(window, options),
    invoke_dailog: ({ window }, call) => run(window, call),
    show_common_dailog_in_main: (_, options) => mainWindow()?.send("show_common_dailog_in_main", options),
    can_choose_files: () => dialogs.isFileChooserOffered(),
    choose_files: async ({ window }, imagesOnly, directory) => {
      const question = directory
        ? { kind: "folder" as const }
        : { kind: "files" as const, multiple: true, filters: imagesOnly ? [pictures()] : [] };
      const files = await askForFiles(window, question);
      if (files.length === 0) throw new Error("canceled");
      return files;
    },
  });

  table.listen({
    "open-directory-dialog": async ({ window }, property, defaultPath) => {
      const { filePaths } = await showOpenDialog(window, { properties: [property], defaultPath });
      window.send("selected-directory", ...filePaths.slice(0, 1));
    },
  });

  return chosen;
}
