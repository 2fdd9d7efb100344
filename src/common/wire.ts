/** Names that a page's channel and the shell agree on. */
export const PAGE_ORIGIN = "https://app.invalid";
/** Function of the page's global scope that carries texts to the host. */
export const TO_HOST = "kelvoToHost";
/** Function of the page's global scope that the host calls with texts. */
export const FROM_HOST = "kelvoFromHost";
/** Address that a page asks when it has to wait for the answer. */
export const SYNCHRONOUS_PATH = "/host";

const BYTES = "$bytes";

/** JSON, and bytes beside it: frames of calls cross too. */
export function toText(value: unknown): string {
  return JSON.stringify(value, (_, part) =>
    part instanceof Uint8Array ? { [BYTES]: Buffer.from(part).toString("base64") } : part,
  );
}

export function fromText(text: string): unknown {
  if (!text.includes(`"${BYTES}":`)) return JSON.parse(text);
  return JSON.parse(text, (_, part) =>
    typeof part?.[BYTES] === "string" ? Uint8Array.from(atob(part[BYTES]), (letter) => letter.charCodeAt(0)) : part,
  );
}
