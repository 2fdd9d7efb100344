import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import { troubleOf } from "../common/trouble.ts";
import { damagedText } from "../fileSystem/damage.ts";
import type { Context } from "./context.ts";
import { isSound } from "./data/mending.ts";
import { forget } from "./profile/facts.ts";

const AGAIN_AFTER_MS = 10 * 60_000;

const warnedAt = new Map<string, number>();

function notTooOften(subject: string, tell: () => void): void {
  const now = performance.now();
  if (now - (warnedAt.get(subject) ?? -AGAIN_AFTER_MS) < AGAIN_AFTER_MS) return;
  warnedAt.set(subject, now);
  tell();
}

/** Shows a notice about a problem with this machine. The same text is shown every ten minutes at most. */
export function warn({ emit }: Pick<Context, "emit">, text: string): void {
  notTooOften(text, () => emit("kelvoNotice", { title: customizationConfig[i18n.locale].appName, text }));
}

export function diskFullText(): string {
  return i18n.t("磁盘空间不足，无法保存。请清理磁盘后重试");
}

/** For failures of work for whose result nobody waits, such as storing a draft or a setting. */
export function warnOfTrouble(context: Context, failure: unknown): void {
  const trouble = troubleOf(failure);
  if (trouble === "diskFull") warn(context, diskFullText());
  if (trouble === "damaged") warnOfDamage(context);
}

/**
 * If the client's own store is damaged, pages offer a restart, which repairs it. The organisation's file cannot be
 * repaired that way.
 */
function warnOfDamage(context: Context): void {
  const { installation, organisation, push } = context;
  if (isSound(installation)) {
    forget(installation, "organisationFile"); // after this advice it may be moved away
    warn(context, damagedText(organisation.file));
  } else notTooOften("storage/dataDamaged", () => push({ eventName: "storage/dataDamaged", eventData: {} }));
}
