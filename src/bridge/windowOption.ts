/** Size, position and behaviour of a window. What is left out does not change. */
export interface WindowOption {
  title?: string;
  width?: number;
  height?: number;
  /** Without both of these the window is centred. */
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  resizable?: boolean;
  alwaysOnTop?: boolean;
  skipTaskbar?: boolean;
  /** The window stays above the main window, and is minimised and shown with it. */
  aboveMain?: boolean;
  /** The window is seen on every workspace. Others stay on the one where they open. */
  isEverywhere?: boolean;
}
