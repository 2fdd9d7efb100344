const positive = (setting: unknown): number | undefined => {
  const number = Number.parseInt(String(setting), 10);
  return number > 0 ? number : undefined;
};

/** The interval in ms, from the organisation's setting in seconds. Too short ones are ignored. */
export function pollingInterval(setting: unknown): number {
  const seconds = positive(setting) ?? 180;
  return 1000 * (seconds < 10 ? 60 : seconds);
}

/** In very large groups the presence of members is not asked for. */
export function isWorthAsking(memberCount: number, limitSetting: unknown): boolean {
  return memberCount > 0 && memberCount < (positive(limitSetting) ?? 2000);
}
