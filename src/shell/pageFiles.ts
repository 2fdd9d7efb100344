import { readFile } from "node:fs/promises";
import { extname, join, normalize } from "node:path";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
};

/** No page of ours runs a script from elsewhere, opens browser windows, or lets itself be shown in another's frame. */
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

export interface PageFile {
  code: number;
  headers: Record<string, string>;
  body: Buffer;
}

export async function readPageFile(folder: string, path: string): Promise<PageFile> {
  const type = TYPES[extname(path)];
  // `normalize` on an absolute path leaves no way out of the folder.
  const body = type && (await readFile(join(folder, normalize(decodeURIComponent(path)))).catch(() => undefined));
  if (!type || !body) return { code: 404, headers: {}, body: Buffer.alloc(0) };
  return {
    code: 200,
    headers: {
      "Content-Type": type,
      "Cross-Origin-Resource-Policy": "same-origin",
      "X-Content-Type-Options": "nosniff",
      ...(extname(path) === ".html" && { "Content-Security-Policy": CONTENT_POLICY }),
    },
    body,
  };
}
