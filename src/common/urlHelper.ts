export function urlCheck(text: unknown): boolean {
  return typeof text === "string" && /https?:\/\/[\w-]+(\.[\w-]+)+/.test(text);
}

export function isValidHttpUrl(text: string): boolean {
  return ["http", "https"].includes(getUrlSchema(text));
}

export function getUrlSchema(text: string): string {
  return URL.parse(text)?.protocol.slice(0, -1) ?? "";
}

/** The page's own host without an address, "null" for what is no address. */
export function getHostFromUrl(text?: string | null): string {
  return /^\w+:\/\/([^/]*)/.exec(text ?? location.href)?.[1] ?? "null";
}

export function getUrlWithoutHash(text: string): string {
  return text.replace(/#.*/s, "");
}

/** For logs: the rest may open somebody's account. */
export function withoutQuery(text: string): string {
  return text.replace(/[?#].*/s, "");
}

export function buildUrlWithParam(params: object): string {
  return Object.entries(params)
    .map(([key, value]) => `${key}=${value === undefined ? "" : encode(value)}`)
    .join("&");
}

/** Half an emoji, left by a cut text, has no encoding and would fail the whole address. */
function encode(value: unknown): string {
  return encodeURIComponent(String(value).toWellFormed());
}

export function toUrl(base: string, params: object): string {
  const joint = !base.includes("?") ? "?" : /[?&]$/.test(base) ? "" : "&";
  return base + joint + buildUrlWithParam(params);
}

/** Also reads what stands behind the "#": routes carry parameters there. */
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
