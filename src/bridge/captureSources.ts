/** A screen, or the window of any program, that can be shown to others. */
export interface CaptureSource {
  /** "screen:" or "window:", the number that the display knows it by, and ":0". */
  id: string;
  /** Of a screen. */
  display_id: string;
  name: string;
  type: "screen" | "window";
  /** Of a screen: its place among them. */
  index?: number;
  /** A small picture of it, as an address. Empty when none can be had. */
  imgUrl: string;
}

export interface CaptureSourceRequests {
  /** Without their pictures, which take longer, and without the asking window. */
  get_capture_sources: { args: []; answer: CaptureSource[] };
  /** What it shows, also of what lies below other windows, as the address of a picture. Empty when none can be had. */
  draw_capture_source: { args: [id: string]; answer: string };
}
