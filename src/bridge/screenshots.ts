import type { Bounds } from "./geometry.ts";

/** What pages tell the host of screenshots. */
export interface ScreenshotMessages {
  /**
   * Somebody chooses a part of the screen: with the asking window, without it, or inside it when it covers the screen.
   * Ends in one "screenShot".
   */
  "SCREENSHOT::START": [manner: "usual" | "withoutWindow" | "insideWindow"];
  /** They want none after all, or there is nothing to choose from. */
  "SCREENSHOT::CLOSE": [fault?: string];
}

/** The finished picture, as PNG. Answered with false when it could not be kept: the page still has it. */
export interface ScreenshotRequests {
  /** For whoever has started the screenshot. */
  captureImageCheckDataBuffer: { args: [picture: Uint8Array]; answer: boolean };
  /** Where the person wants it. Whoever changes their mind there goes on with the screenshot. */
  captureImageSave: { args: [picture: Uint8Array]; answer: boolean };
}

export interface ScreenshotPageMessages {
  /**
   * For the page that shows the screen: the primary display, and where its picture is loaded from. When that shows all
   * displays, they lie there, measured from the primary one.
   */
  "SCREENSHOT::OPEN_Linux": [width: number, height: number, path: string, desktop?: Bounds];
  /**
   * Of the finished picture, or empty. `hadFocus`: the window in which it was started, or it was hidden for it. `fault`:
   * why there is none, for the person.
   */
  screenShot: [path: string, hadFocus: boolean, fault?: string];
}
