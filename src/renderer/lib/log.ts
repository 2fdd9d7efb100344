import { request } from "../../bridge/ipcBridge.ts";

export function ipcWriteLog(text: string, level = 0): void {
  write(text, level);
}

/** The ones with "Sync" can be waited for: the line is written then. */
export const ipcWriteLogSync = (text: string) => write(text);

export const log = (text: string) => ipcWriteLog(text);
export const logSync = (text: string) => write(`[info]${text}`);
export const warn = (text: string) => ipcWriteLog(`[warn]${text}`);
export const debug = (text: string) => ipcWriteLog(`[debug]${text}`);
export const debugSync = (text: string) => write(`[debug]${text}`);
export const debugError = (text: string) => ipcWriteLog(`[debug]${text}`, 4);

export function error(text: string): void {
  console.error(`[error]${text}`);
  ipcWriteLog(text);
}

export function errorSync(text: string): Promise<void> {
  console.error(`[error]${text}`);
  return write(`[error]${text}`);
}

/** What has failed, and where in the code: of something thrown that is no error only its text is known. */
export function logFault(what: string, cause: unknown): void {
  ipcWriteLog(`${what}: ${(cause instanceof Error && cause.stack) || String(cause)}`, 4);
}

/** Faults that no code of this page has caught. */
export function logUncaughtFaults(): void {
  addEventListener("error", ({ message, filename, error }) =>
    logFault(`[HTML_ERROR]:${message} [in] ${filename}`, error),
  );
  addEventListener("unhandledrejection", ({ reason }) => logFault("[unhandledRejection]", reason));
}

/** Whoever logs has troubles of its own: a lost line is none of them. */
async function write(msg: string, level = 0): Promise<void> {
  await request("debug/writeLog", { logs: [{ level, msg }] }).catch(() => {});
}
