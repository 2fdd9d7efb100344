/** A picture as views paint it: red, green, blue and opacity of each pixel, rows from the top. */
export interface Picture {
  width: number;
  height: number;
  imageData: Uint8Array<ArrayBuffer>;
}

/** Missing in the compiler's own types. */
declare class MediaStreamTrackProcessor {
  constructor(options: { track: MediaStreamTrack; maxBufferSize: number });
  readonly readable: ReadableStream<VideoFrame>;
}

/**
 * Calls `show` with each picture of a track until the returned function is called. Pictures that come while one is
 * being read are left out.
 */
export function readFrames(track: MediaStreamTrack, show: (picture: Picture) => void): () => void {
  const frames = new MediaStreamTrackProcessor({ track, maxBufferSize: 1 }).readable.getReader();
  let isRead = true;

  async function read() {
    for (;;) {
      const { done, value: frame } = await frames.read();
      if (done) return;
      try {
        const picture = await pixelsOf(frame);
        if (isRead) show(picture);
      } finally {
        frame.close();
      }
    }
  }
  read().catch(() => {}); // the track has ended during a picture

  return () => {
    isRead = false;
    frames.cancel().catch(() => {});
  };
}

/** Resolves when the first picture of a track is there, or with false when the track has ended without any. */
export async function hasPicture(track: MediaStreamTrack): Promise<boolean> {
  const frames = new MediaStreamTrackProcessor({ track, maxBufferSize: 1 }).readable.getReader();
  const { value: frame } = await frames.read();
  frame?.close();
  frames.cancel().catch(() => {}); // it has ended by itself
  return frame !== undefined;
}

/** Drawing the frame on a canvas and reading that would take twenty times as long. */
async function pixelsOf(frame: VideoFrame): Promise<Picture> {
  const { width = frame.displayWidth, height = frame.displayHeight } = frame.visibleRect ?? {};
  const imageData = new Uint8Array(width * height * 4);
  await frame.copyTo(imageData, { format: "RGBA" });
  return { width, height, imageData };
}
