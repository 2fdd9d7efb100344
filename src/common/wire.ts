import type { WindowMessages } from "../bridge/windowMessages.ts";

/** Origin of our pages. Pages and shell know each other by this and the names below. */
export const PAGE_ORIGIN = "https://app.invalid";
/** An empty page. */
export const KEEPER_PATH = "/keeper.html";
/** Global function by which a page sends texts to the host. */
export const TO_HOST = "kelvoToHost";
/** Global function of a page that the host calls with a text, and whether it is compressed (deflate, base64). */
export const FROM_HOST = "kelvoFromHost";
/** Address of a synchronous request, for pages that must wait for the answer. */
export const SYNCHRONOUS_PATH = "/host";
/** Prefix of the path of a picture on this machine. */
export const LOCAL_PATH = "/local";
/** The picture of the screen for a screenshot. It can be loaded once. */
export const SCREEN_PATH = "/screen.png";
/** Prefix of the global variables in which a page puts a pasted or dropped file to learn its path. */
export const HELD_FILE = "heldFile";

const BYTES = "$bytes";

/** JSON that can also contain bytes, such as the pictures of calls. */
export function toText(value: unknown): string {
  // A replacer function makes `JSON.stringify` ten times slower, so it is only used if there are bytes.
  if (!holdsBytes(value)) return JSON.stringify(value);
  return JSON.stringify(value, (_, part) => (part instanceof Uint8Array ? { [BYTES]: toBase64(part) } : part));
}

/** Encodes a message from the host to a page. */
export function toMessage<Name extends keyof WindowMessages>(name: Name, ...args: WindowMessages[Name]): string {
  return toText({ name, args });
}

function holdsBytes(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return false;
  return value instanceof Uint8Array || (Array.isArray(value) ? value : Object.values(value)).some(holdsBytes);
}

export function fromText(text: string): unknown {
  if (!text.includes(`"${BYTES}":`)) return JSON.parse(text);
  return JSON.parse(text, (_, part) => (typeof part?.[BYTES] === "string" ? (fromBase64(part[BYTES]) ?? part) : part));
}

/** The host has `Buffer`, pages have `toBase64`. */
function toBase64(bytes: Uint8Array): string {
  return typeof Buffer === "undefined" ? bytes.toBase64() : Buffer.from(bytes).toString("base64");
}

/** Undefined if the text only looks like encoded bytes. */
function fromBase64(text: string): Uint8Array | undefined {
  if (!/^[A-Za-z0-9+/]*={0,2}$/.test(text) || text.length % 4 > 0) return undefined;
  if (typeof Buffer === "undefined") return Uint8Array.fromBase64(text);
  const { buffer, byteOffset, length } = Buffer.from(text, "base64");
  return new Uint8Array(buffer, byteOffset, length);
}
