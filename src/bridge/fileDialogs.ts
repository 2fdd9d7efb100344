export interface FileFilter {
  name: string;
  /** Extensions without a dot. */
  extensions: string[];
}

export interface SaveDialogOptions {
  title?: string;
  /** The suggested name, with or without a folder. */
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
  /** Empty when the person has cancelled. */
  filePath: string;
}

export interface OpenDialogResult {
  canceled: boolean;
  filePaths: string[];
}

/** One of the desktop's dialogs, by the name under which pages ask for it. */
export type DialogCall =
  | { mothed: "showOpenDialog"; param: OpenDialogOptions }
  | { mothed: "showSaveDialog"; param: SaveDialogOptions }
  | { mothed: "showMessageBox"; param: MessageBoxOptions };

export type DialogResult = OpenDialogResult | SaveDialogResult | { response: number };

export interface FileDialogPageMessages {
  "selected-directory": [path?: string];
}

export interface DialogMessages {
  /** The first chosen path comes as the message "selected-directory", without a path when the person has cancelled. */
  "open-directory-dialog": [property: "openFile" | "openDirectory", defaultPath?: string];
}
