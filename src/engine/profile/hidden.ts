/** Bits for the fields that somebody hides from others. */
export const Hidden = { mobile: 1, phone: 2, email: 4, englishName: 8, position: 16, unit: 32 } as const;
