import { t } from "../../lib/translator.ts";

export type Presence = "online" | "away" | "busy" | "offline";

const names: Record<Presence, () => string> = {
  online: () => t("在线"),
  away: () => t("离开"),
  busy: () => t("忙碌"),
  offline: () => t("离线"),
};

export function presenceName(presence: Presence): string {
  return names[presence]();
}
