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
/** Where the page of a screenshot loads the picture of the screen from. It is there once. */
export const SCREEN_PATH = "/screen.png";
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

/** Only the host has `Buffer`, and only pages know the newer way. */
function toBase64(bytes: Uint8Array): string {
  return typeof Buffer === "undefined" ? bytes.toBase64() : Buffer.from(bytes).toString("base64");
}

/** Nothing for a record of somebody's that only looks like bytes. */
function fromBase64(text: string): Uint8Array | undefined {
  if (!/^[A-Za-z0-9+/]*={0,2}$/.test(text) || text.length % 4 > 0) return undefined;
  if (typeof Buffer === "undefined") return Uint8Array.fromBase64(text);
  const { buffer, byteOffset, length } = Buffer.from(text, "base64");
  return new Uint8Array(buffer, byteOffset, length);
}
