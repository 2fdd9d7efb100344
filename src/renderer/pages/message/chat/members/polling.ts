const positive = (setting: unknown): number | undefined => {
  const number = Number.parseInt(String(setting), 10);
  return number > 0 ? number : undefined;
};

/** In ms, from the organisation's setting in seconds. One that would keep the server busy is not followed. */
export function pollingInterval(setting: unknown): number {
  const seconds = positive(setting) ?? 180;
  return 1000 * (seconds < 10 ? 60 : seconds);
}

/** In a crowd nobody looks for a single person's state. */
export function isWorthAsking(memberCount: number, limitSetting: unknown): boolean {
  return memberCount > 0 && memberCount < (positive(limitSetting) ?? 2000);
}
