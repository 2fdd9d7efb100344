export function urlCheck(text: unknown): boolean {
  return typeof text === "string" && /https?:\/\/[\w-]+(\.[\w-]+)+/.test(text);
}

export function isValidHttpUrl(text: string): boolean {
  return ["http", "https"].includes(getUrlSchema(text));
}

export function getUrlSchema(text: string): string {
  return URL.parse(text)?.protocol.slice(0, -1) ?? "";
}

/** The host of an address. Without an address it is that of the page, and "null" if the text is no address. */
export function getHostFromUrl(text?: string | null): string {
  return /^\w+:\/\/([^/]*)/.exec(text ?? location.href)?.[1] ?? "null";
}

export function getUrlWithoutHash(text: string): string {
  return text.replace(/#.*/s, "");
}

/** Removes the query from an address. For logs, because it may contain a code that opens somebody's account. */
export function withoutQuery(text: string): string {
  return text.replace(/[?#].*/s, "");
}

export function buildUrlWithParam(params: object): string {
  return Object.entries(params)
    .map(([key, value]) => `${key}=${value === undefined ? "" : encode(value)}`)
    .join("&");
}

/**
 * A text that was cut inside an emoji cannot be encoded. That half is replaced, so that the rest of the address stays
 * usable.
 */
function encode(value: unknown): string {
  return encodeURIComponent(String(value).toWellFormed());
}

export function toUrl(base: string, params: object): string {
  const joint = !base.includes("?") ? "?" : /[?&]$/.test(base) ? "" : "&";
  return base + joint + buildUrlWithParam(params);
}

/**
 * The address without these parameters. The rest of its query stays as it is written: `searchParams` would encode all
 * of it anew, which breaks signed addresses.
 */
export function withoutParams(address: URL, ...names: string[]): URL {
  const changed = new URL(address);
  const isKept = (pair: string) => !names.some((name) => new URLSearchParams(pair).has(name));
  changed.search = address.search.slice(1).split("&").filter(isKept).join("&");
  return changed;
}

/** The address with this parameter, and with the rest of its query as it is written. */
export function withParam(address: URL, name: string, value: string): URL {
  const changed = withoutParams(address, name);
  changed.search = [changed.search.slice(1), buildUrlWithParam({ [name]: value })].filter(Boolean).join("&");
  return changed;
}

/** Reads the parameters of an address, also those after "#", where routes have theirs. */
export function toParams(text: string): Record<string, string> | undefined {
  if (!text) return undefined;
  const pairs: [string, string][] = [];
  for (const [, key = "", value = ""] of text.matchAll(/[?&]([^?&=]+)=([^?&=]*)/g)) {
    try {
      pairs.push([decodeURIComponent(key), decodeURIComponent(value)]);
    } catch {
      console.error(`decode url error with url ${withoutQuery(text)}`);
    }
  }
  return Object.fromEntries(pairs);
}

export function getSearchUrlParam(text: string): Record<string, string> {
  return Object.fromEntries(new URL(text).searchParams);
}

export function decode(text: string): string {
  return text.replace(/(%[\da-f]{2})+/gi, (escapes) => {
    const bytes = escapes.slice(1).split("%");
    return new TextDecoder().decode(Uint8Array.from(bytes, (byte) => Number.parseInt(byte, 16)));
  });
}

export function isUrlHasPrefixAndSuffix(url: string, prefix: string, suffix: string): boolean {
  const address = url.toLowerCase();
  const start = address.indexOf(prefix);
  return (
    address !== "" &&
    start >= 0 &&
    ["", "http://", "https://"].includes(address.slice(0, start)) &&
    address.lastIndexOf(suffix) >= start
  );
}

export function isUrlHasPrefixOrSuffix(url: string, prefix: string, suffix: string): boolean {
  const address = url.toLowerCase();
  return address !== "" && (address.includes(prefix) || address.includes(suffix));
}
