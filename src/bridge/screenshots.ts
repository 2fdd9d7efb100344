import type { Bounds } from "./geometry.ts";

/** Messages from pages to the host about screenshots. */
export interface ScreenshotMessages {
  /**
   * Starts a screenshot: with the asking window, without it, or inside it when it covers the screen. It always ends
   * with one "screenShot".
   */
  "SCREENSHOT::START": [manner: "usual" | "withoutWindow" | "insideWindow"];
  /** The window that covers the screen can be shown. */
  "SCREENSHOT::READY": [];
  /** The person has chosen a part of the screen for the chat. Its picture is still being made. */
  "SCREENSHOT::CHOSEN": [];
  /** The person has cancelled, or there was nothing to take a picture of. */
  "SCREENSHOT::CLOSE": [fault?: string];
}

/** The finished picture as PNG. False when it could not be stored; the page then still has it. */
export interface ScreenshotRequests {
  /** For the window that has started the screenshot. */
  captureImageCheckDataBuffer: { args: [picture: Uint8Array]; answer: boolean };
  /** Saves to a place that the person chooses. If they cancel, the screenshot goes on. */
  captureImageSave: { args: [picture: Uint8Array]; answer: boolean };
}

export interface ScreenshotPageMessages {
  /**
   * For the page that shows the screen: the size of the primary display, and the address of its picture. If the picture
   * shows all displays, the last values say where they are, measured from the primary one.
   */
  "SCREENSHOT::OPEN_Linux": [width: number, height: number, path: string, desktop?: Bounds];
  /** The window gets the keys again. The picture is still being made, and follows by "screenShot". */
  screenshotChosen: [];
  /**
   * The path of the finished picture, or empty. `hadFocus`: the window had the focus at the start, or was hidden for
   * the screenshot. `fault`: a text for the person about what failed.
   */
  screenShot: [path: string, hadFocus: boolean, fault?: string];
}
