import { isWin32 } from "./platform.ts";

const SCHEME = "file://";

/** The address by which a page names a local file. It is not encoded, because callers remove the scheme again. */
export function fileInLocal(path: unknown): string | undefined {
  if (typeof path !== "string" || path === "") return undefined;
  if (!isWin32()) return path.startsWith("/") ? SCHEME + path : path;

  const slashed = path.replaceAll("\\", "/");
  const single = (text: string) => text.replaceAll("//", "/");
  const clean = slashed.startsWith(SCHEME) ? SCHEME + single(slashed.slice(SCHEME.length)) : single(slashed);
  const address = isAbsoluteOnWindows(path) ? SCHEME + clean : clean;
  return address.replace("file:///", SCHEME).replace(/^file:\/(?!\/)/, SCHEME);
}

/** The path behind such an address, in the operating system's normal form. */
export function relativeToAbsolute(pathOrAddress: string): string {
  if (!pathOrAddress) return "";
  if (!isWin32()) return normalise(withoutScheme(pathOrAddress), "/", /^\/*/);
  // Four slashes begin a network path, three a path with a drive letter.
  const path = withoutScheme(pathOrAddress.replace(/^file:\/{3}(?!\/)/, ""));
  return normalise(path.replaceAll("/", "\\"), "\\", /^(?:\\\\[^\\]+\\[^\\]+\\?|(?:[a-z]:)?\\*)/i);
}

function withoutScheme(text: string): string {
  return text.startsWith(SCHEME) ? text.slice(SCHEME.length) : text;
}

function isAbsoluteOnWindows(path: string): boolean {
  return /^(?:[a-z]:)?[\\/]/i.test(path);
}

/** `root`: the beginning that ".." cannot leave. */
function normalise(path: string, separator: string, root: RegExp): string {
  const start = root.exec(path)?.[0] ?? "";
  const isAbsolute = start.endsWith(separator);
  const parts: string[] = [];
  for (const part of path.slice(start.length).split(separator)) {
    if (part === "" || part === ".") continue;
    if (part !== "..") parts.push(part);
    else if (parts.length > 0 && parts.at(-1) !== "..") parts.pop();
    else if (!isAbsolute) parts.push(part);
  }
  const isFolder = parts.length > 0 && path.endsWith(separator);
  return start.replace(/([\\/])\1*$/, "$1") + parts.join(separator) + (isFolder ? separator : "") || ".";
}
