import type { FileTransfer } from "../../../bridge/pushes.ts";
import { FileStatus } from "../../../common/codes/message.ts";
import { t } from "../translator.ts";
import type { FileLoad } from "./transferTasks.ts";

const KB = 1024;
const MB = KB * KB;
const GB = KB * MB;

/** The first reports of a transfer are not precise enough for a speed. */
const FIRST_HEEDED = 5;
/** The share of the progress for the download itself; the rest is for the safety check. */
const BEFORE_CHECK = 0.8;

/** Reports of other clients and of direct transfers may lack fields. */
export type Reported = Partial<FileTransfer>;

interface Options {
  /** The transfer has only begun. */
  isStart?: boolean;
  /** The organisation checks every downloaded file. */
  isChecked?: boolean;
}

/** The progress by the engine's report. Nothing while it still measures. */
export function percentOf({ current = 0, total = 1, currentTransferBaseValue = 0 }: Reported): number {
  return currentTransferBaseValue === 0 ? 0 : toTenths((100 * current) / total);
}

export function withProgress(task: FileLoad, report: Reported, { isStart, isChecked }: Options = {}): FileLoad {
  if ((report.progressCounter ?? FIRST_HEEDED) < FIRST_HEEDED) return task;
  const isTakenOver = task.isP2p && !report.isP2p;
  const { prePersent, preP2pPersent } = isTakenOver
    ? { prePersent: isStart ? 0 : percentOf(report), preP2pPersent: task.persent }
    : task;
  const persent = report.isSuccess ? 100 : continued(percentOf(report), prePersent, preP2pPersent);
  const speed = speedText(report) ?? task.speed;
  return {
    ...task,
    persent: isChecked ? BEFORE_CHECK * persent : persent,
    speed: isChecked && report.transferTime ? t("下载中({a})", { a: speed }) : speed,
    remainTime: timeLeft(report),
    isP2p: Boolean(report.isP2p),
    prePersent,
    preP2pPersent,
  };
}

/** When the server takes over a direct transfer, the progress continues from where it was. */
function continued(percent: number, from: number, shown: number): number {
  if (!shown) return percent;
  return from >= 100 ? shown : toTenths(shown + ((percent - from) * (100 - shown)) / (100 - from));
}

function rateOf({ current = 0, currentTransferBaseValue = 0, transferTime = 0 }: Reported): number {
  return transferTime > 0 ? Math.max(0, (1000 * (current - currentTransferBaseValue)) / transferTime) : 0;
}

/** Nothing without a measured time. */
function speedText(report: Reported): string | undefined {
  if (!report.transferTime) return undefined;
  const rate = rateOf(report);
  if (rate < KB) return `${rate}B/S`;
  if (rate < MB) return `${(rate / KB).toFixed(1)}K/S`;
  return rate < GB ? `${(rate / MB).toFixed(2)}M/S` : `${(rate / GB).toFixed(2)}G/S`;
}

/** "02:05", "1:02:05", or "0" when it is not known. */
function timeLeft(report: Reported): string {
  const { current = 0, total = 1 } = report;
  const rate = rateOf(report);
  const left = total - current;
  if (rate <= 0 || left <= 0) return "0";
  let seconds = Math.max(1, Math.floor(left / rate)); // until the end something is left
  let minutes = 0;
  let hours = 0;
  if (seconds > 60) [minutes, seconds] = [Math.floor(seconds / 60), seconds % 60];
  if (minutes > 60) [hours, minutes] = [Math.floor(minutes / 60), minutes % 60];
  const end = `${twoDigits(minutes)}:${twoDigits(seconds)}`;
  return hours > 0 ? `${hours}:${end}` : end;
}

export function withPacking(task: FileLoad, { current = 0, total = 1, isSuccess }: Reported): FileLoad {
  const percent = isSuccess === true ? 100 : toTenths((100 * current) / total) || 0;
  return {
    ...task,
    type: "compress",
    fileStatus: FileStatus.compressProgress,
    speed: t("正在压缩中({a}%)", { a: percent }),
    message: { ...task.message, fileExt: "compress" },
  };
}

/** The file is downloaded and is being checked. */
export const withCheck = (task: FileLoad): FileLoad => ({
  ...task,
  persent: 100 * BEFORE_CHECK,
  speed: t("检测中..."),
  remainTime: "",
});

export const toTenths = (percent: number): number => Math.round(percent * 10) / 10;
const twoDigits = (value: number) => String(value).padStart(2, "0");
