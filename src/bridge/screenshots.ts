/** What pages tell the host of screenshots. */
export interface ScreenshotMessages {
  /** Somebody chooses a part of the screen, of which the asking window is none if they like. Ends in one "screenShot". */
  "SCREENSHOT::START": [hidesWindow: boolean];
  /** They want none after all, or there is nothing to choose from. */
  "SCREENSHOT::CLOSE": [fault?: string];
}

/** The finished picture, as PNG. Answered with false when it could not be kept: the page still has it. */
export interface ScreenshotRequests {
  /** For whoever has started the screenshot. */
  captureImageCheckDataBuffer: { args: [picture: Uint8Array]; answer: boolean };
  /** Where the person wants it. Changing one's mind there ends the screenshot too. */
  captureImageSave: { args: [picture: Uint8Array]; answer: boolean };
}

export interface ScreenshotPageMessages {
  /** For the page that shows the screen: the primary display, and where its picture is loaded from. */
  "SCREENSHOT::OPEN_Linux": [width: number, height: number, path: string];
  /** Of the finished picture, or empty. `hadFocus`: the window in which it was started, or it was hidden for it. */
  screenShot: [path: string, hadFocus: boolean, hasFailed: boolean];
  /** The key for it was pressed, in whatever program. */
  screenshotShortCutInvoke: [];
  /** There is another key for it. Empty: none. */
  screenShortCutRegister: [accelerator: string];
}
