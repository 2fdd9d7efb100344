import type { WindowMessages } from "../bridge/windowMessages.ts";

/** Names that a page's channel and the shell agree on. */
export const PAGE_ORIGIN = "https://app.invalid";
/** An empty page of our own. */
export const KEEPER_PATH = "/keeper.html";
/** Function of the page's global scope that carries texts to the host. */
export const TO_HOST = "kelvoToHost";
/** Function of the page's global scope that the host calls with a text, and whether that is packed: deflated, in base 64. */
export const FROM_HOST = "kelvoFromHost";
/** Address that a page asks when it has to wait for the answer. */
export const SYNCHRONOUS_PATH = "/host";
/** Before the absolute path of a picture on this machine. */
export const LOCAL_PATH = "/local";
/** Under this name, and a number, a page holds out a pasted or dropped file whose path it wants to know. */
export const HELD_FILE = "heldFile";

const BYTES = "$bytes";

/** JSON, and bytes beside it: frames of calls cross too. */
export function toText(value: unknown): string {
  // Asking a function about each part takes ten times as long as looking through them first.
  if (!holdsBytes(value)) return JSON.stringify(value);
  return JSON.stringify(value, (_, part) => (part instanceof Uint8Array ? { [BYTES]: toBase64(part) } : part));
}

/** A one-way message of the host, as its page gets it. */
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

/** Pages have no `Buffer`, and no frames to send: there the slow way will do. */
function toBase64(bytes: Uint8Array): string {
  if (typeof Buffer !== "undefined") return Buffer.from(bytes).toString("base64");
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
}

/** Nothing for a record of somebody's that only looks like bytes. */
function fromBase64(text: string): Uint8Array | undefined {
  try {
    return Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
  } catch {
    return undefined;
  }
}
