import { request } from "../../bridge/ipcBridge.ts";

export function ipcWriteLog(text: string, level = 0): void {
  write(text, level);
}

/** The functions with "Sync" resolve when the line is written. */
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

/** Logs a failure with its place in the code. For thrown values that are no errors only the text is known. */
export function logFault(what: string, cause: unknown): void {
  ipcWriteLog(`${what}: ${(cause instanceof Error && cause.stack) || String(cause)}`, 4);
}

/** Logs errors that no code of this page has caught. */
export function logUncaughtFaults(): void {
  addEventListener("error", ({ message, filename, error }) => {
    // The browser says so when sizes changed while observers were told of others: it tells them in the next frame.
    if (message.startsWith("ResizeObserver loop")) return;
    logFault(`[HTML_ERROR]:${message} [in] ${filename}`, error);
  });
  addEventListener("unhandledrejection", ({ reason }) => logFault("[unhandledRejection]", reason));
}

/** Never rejects: callers that log a failure must not get another one. */
async function write(msg: string, level = 0): Promise<void> {
  await request("debug/writeLog", { logs: [{ level, msg }] }).catch(() => {});
}
