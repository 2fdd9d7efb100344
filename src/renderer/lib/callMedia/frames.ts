/** A picture as views paint it: red, green, blue and opacity of each pixel, rows from the top. */
export interface Picture {
  width: number;
  height: number;
  imageData: Uint8Array<ArrayBuffer>;
}

/** The browser has it, the compiler's tables do not. */
declare class MediaStreamTrackProcessor {
  constructor(options: { track: MediaStreamTrack; maxBufferSize: number });
  readonly readable: ReadableStream<VideoFrame>;
}

/** Hands on each picture of a track, until the function that comes back is called. One that comes too early is left out. */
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
  read().catch(() => {}); // the track has ended in the middle of a picture

  return () => {
    isRead = false;
    frames.cancel().catch(() => {});
  };
}

/** Drawing the frame and reading the drawing would take twenty times as long. */
async function pixelsOf(frame: VideoFrame): Promise<Picture> {
  const { width = frame.displayWidth, height = frame.displayHeight } = frame.visibleRect ?? {};
  const imageData = new Uint8Array(width * height * 4);
  await frame.copyTo(imageData, { format: "RGBA" });
  return { width, height, imageData };
}
