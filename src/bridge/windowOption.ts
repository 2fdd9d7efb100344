/** How a window stands on the desktop. What is left out stays as it is. */
export interface WindowOption {
  title?: string;
  width?: number;
  height?: number;
  /** Without both of these the window comes into the middle. */
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  resizable?: boolean;
  alwaysOnTop?: boolean;
  skipTaskbar?: boolean;
  /** Nobody loses it behind the main window, and it leaves and comes back with that. */
  aboveMain?: boolean;
}
