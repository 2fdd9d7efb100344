import { open, readFile, realpath } from "node:fs/promises";
import { extname, join, normalize, sep } from "node:path";
import { LOCAL_PATH } from "../common/wire.ts";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
  ".bmp": "image/bmp",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
  ".ogg": "audio/ogg",
  ".m4a": "audio/mp4",
  ".mp4": "video/mp4",
  ".webm": "video/webm",
};

/** Our pages may not run scripts from elsewhere, open browser windows, or be shown in frames of other pages. */
const CONTENT_POLICY = [
  "default-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
  "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads",
].join("; ");

/**
 * Lets a page that is loaded again take its files from the browser's memory. They are not stored on disk for the next
 * start.
 */
const UNCHANGING = "max-age=31536000, immutable";

export interface PageFile {
  code: number;
  headers: Record<string, string>;
  body: Buffer;
}

const NOT_FOUND: PageFile = { code: 404, headers: {}, body: Buffer.alloc(0) };

export async function readPageFile(folder: string, path: string): Promise<PageFile> {
  const type = TYPES[extname(path)];
  if (!type) return NOT_FOUND;
  const headers = {
    "Content-Type": type,
    "Cross-Origin-Resource-Policy": "same-origin",
    "X-Content-Type-Options": "nosniff",
    ...(extname(path) === ".html" ? { "Content-Security-Policy": CONTENT_POLICY } : { "Cache-Control": UNCHANGING }),
  };
  try {
    // `normalize` on an absolute path removes every "..", so that the path stays inside the folder.
    return { code: 200, headers, body: await readFile(join(folder, normalize(decodeURIComponent(path)))) };
  } catch {
    return NOT_FOUND;
  }
}

const PART = 1024 * 1024;
/** Larger pictures are not shown, because the browser needs four bytes for each pixel, however small the file is. */
const MOST_PIXELS = 1e8;

/** The kinds of local files that an element of a page can show. */
export type Shown = "Image" | "Media";

/**
 * Reads a file inside `folder`, and none outside of it whatever a page asks for. `range`: the requested part of a sound
 * or video.
 */
export async function readLocalFile(folder: string, path: string, shown: Shown, range = ""): Promise<PageFile> {
  const type = TYPES[extname(path).toLowerCase()] ?? "";
  if (!(shown === "Image" ? /^image/ : /^(audio|video)/).test(type)) return NOT_FOUND;
  try {
    // Resolves symbolic links first, so that none leads out of the folder.
    const root = await realpath(folder);
    const file = await realpath(decodeURIComponent(path.slice(LOCAL_PATH.length)));
    if (!file.startsWith(root + sep)) return NOT_FOUND;
    const headers = {
      "Content-Type": type,
      "Content-Security-Policy": "default-src 'none'; style-src 'unsafe-inline'",
      "Cross-Origin-Resource-Policy": "same-origin",
      "X-Content-Type-Options": "nosniff",
      // Otherwise the browser would store the file, and the next person who signs in could find it there.
      "Cache-Control": "no-store",
    };
    if (shown === "Media") return await readPart(file, headers, Number(/^bytes=(\d+)-/.exec(range)?.[1] ?? 0));
    const body = await readFile(file);
    return (await isTooLarge(body)) ? NOT_FOUND : { code: 200, headers, body };
  } catch {
    return NOT_FOUND;
  }
}

/**
 * Answers with less than the player has asked for, so that a large video never fills the memory. The player asks for
 * the next part itself.
 */
async function readPart(path: string, headers: PageFile["headers"], from: number): Promise<PageFile> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(PART, Math.max(size - from, 0))), {
      position: from,
    });
    if (bytesRead === 0) return { code: 416, headers: { "Content-Range": `bytes */${size}` }, body: buffer };
    const range = { "Accept-Ranges": "bytes", "Content-Range": `bytes ${from}-${from + bytesRead - 1}/${size}` };
    return { code: 206, headers: { ...headers, ...range }, body: buffer.subarray(0, bytesRead) };
  } finally {
    await file.close();
  }
}

async function isTooLarge(picture: Buffer): Promise<boolean> {
  const { imageSize } = await import("image-size"); // loaded on demand to keep the start short
  try {
    const { width, height } = imageSize(picture);
    return width * height > MOST_PIXELS;
  } catch {
    return false; // the browser may still know the format
  }
}
