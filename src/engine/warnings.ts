import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import { troubleOf } from "../common/trouble.ts";
import { damagedText } from "../fileSystem/damage.ts";
import type { Context } from "./context.ts";
import { isSound } from "./data/mending.ts";
import { forget } from "./profile/facts.ts";

const AGAIN_AFTER_MS = 10 * 60_000;

const warnedAt = new Map<string, number>();

function nowAndThen(subject: string, tell: () => void): void {
  const now = performance.now();
  if (now - (warnedAt.get(subject) ?? -AGAIN_AFTER_MS) < AGAIN_AFTER_MS) return;
  warnedAt.set(subject, now);
  tell();
}

/** Tells of something that is wrong with this machine. It is met again and again until somebody mends it. */
export function warn({ emit }: Pick<Context, "emit">, text: string): void {
  nowAndThen(text, () => emit("kelvoNotice", { title: customizationConfig[i18n.locale].appName, text }));
}

export function diskFullText(): string {
  return i18n.t("磁盘空间不足，无法保存。请清理磁盘后重试");
}

/** Much is stored without anybody waiting for the outcome: a draft, a setting, a file on its way. */
export function warnOfTrouble(context: Context, failure: unknown): void {
  const trouble = troubleOf(failure);
  if (trouble === "diskFull") warn(context, diskFullText());
  if (trouble === "damaged") warnOfDamage(context);
}

/** Pages offer to start anew, which mends the installation's own store and no other. */
function warnOfDamage(context: Context): void {
  const { installation, organisation, push } = context;
  if (isSound(installation)) {
    forget(installation, "organisationFile"); // whoever follows the advice may move it away
    warn(context, damagedText(organisation.file));
  } else nowAndThen("storage/dataDamaged", () => push({ eventName: "storage/dataDamaged", eventData: {} }));
}
