import { customizationConfig } from "../common/customizationConfig.ts";
import { isDiskFull } from "../common/diskFull.ts";
import { i18n } from "../common/translator.ts";
import type { Context } from "./context.ts";

const AGAIN_AFTER_MS = 10 * 60_000;

const warnedAt = new Map<string, number>();

/** Tells of something that is wrong with this machine. It is met again and again until somebody mends it. */
export function warn({ emit }: Pick<Context, "emit">, text: string): void {
  const now = performance.now();
  if (now - (warnedAt.get(text) ?? -AGAIN_AFTER_MS) < AGAIN_AFTER_MS) return;
  warnedAt.set(text, now);
  emit("kelvoNotice", { title: customizationConfig[i18n.locale].appName, text });
}

export function diskFullText(): string {
  return i18n.t("磁盘空间不足，无法保存。请清理磁盘后重试");
}

/** Much is stored without anybody waiting for the outcome: a draft, a setting, a file on its way. */
export function warnOfFullDisk(context: Pick<Context, "emit">, failure: unknown): void {
  if (isDiskFull(failure)) warn(context, diskFullText());
}
