/*
 * Names a presence in the person's language, and derives the person's own presence from the user
 * store.
 */
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";

export type Presence = "online" | "away" | "busy" | "offline";

const names: Record<Presence, () => string> = {
  online: () => t("在线"),
  away: () => t("离开"),
  busy: () => t("忙碌"),
  offline: () => t("离线"),
};

export function presenceName(presence?: Presence): string | undefined {
  return presence && names[presence]();
}

export function ownPresence(): Presence {
  const user = useUser();
  // Comes first: without a network even a resting person counts as offline.
  if (user.isNetWorkUnavailable) return "offline";
  return user.isResting ? "away" : "online";
}
