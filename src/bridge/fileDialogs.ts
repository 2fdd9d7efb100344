export interface FileFilter {
  name: string;
  /** Without dots. */
  extensions: string[];
}

export interface SaveDialogOptions {
  title?: string;
  /** The name offered, with or without a folder. */
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface OpenDialogOptions extends SaveDialogOptions {
  properties?: ("openFile" | "openDirectory" | "multiSelections")[];
}

export interface MessageBoxOptions {
  type?: string;
  title?: string;
  message: string;
  buttons?: string[];
}

export interface SaveDialogResult {
  canceled: boolean;
  /** Empty when nothing was chosen. */
  filePath: string;
}

export interface OpenDialogResult {
  canceled: boolean;
  filePaths: string[];
}

/** A dialog of the desktop, by the name that pages call it by. */
export type DialogCall =
  | { mothed: "showOpenDialog"; param: OpenDialogOptions }
  | { mothed: "showSaveDialog"; param: SaveDialogOptions }
  | { mothed: "showMessageBox"; param: MessageBoxOptions };

export type DialogResult = OpenDialogResult | SaveDialogResult | { response: number };

export interface FileDialogPageMessages {
  "selected-directory": [path?: string];
}

export interface DialogMessages {
  /** The first chosen path comes back as "selected-directory"; no path when nothing was chosen. */
  "open-directory-dialog": [property: "openFile" | "openDirectory", defaultPath?: string];
}
