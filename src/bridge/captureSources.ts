/** A screen, or the window of any program, that can be shown to others. */
export interface CaptureSource {
  /** "screen:" or "window:", the display's own number for it, and ":0". */
  id: string;
  /** The display's id; only for a screen. */
  display_id: string;
  name: string;
  type: "screen" | "window";
  /** The number among the screens; only for a screen. */
  index?: number;
  /** A small picture of it, as an address. Empty when none can be had. */
  imgUrl: string;
}

export interface CaptureSourceRequests {
  /** Lists screens and windows without the asking window. Pictures are fetched one by one, because they take longer. */
  get_capture_sources: { args: []; answer: CaptureSource[] };
  /**
   * The address of a picture of all that the source shows, even if other windows cover it. Empty when there is none.
   */
  draw_capture_source: { args: [id: string]; answer: string };
}
