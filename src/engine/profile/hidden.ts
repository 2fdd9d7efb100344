/** Bits of what a person does not show to others. */
export const Hidden = { mobile: 1, phone: 2, email: 4, englishName: 8, position: 16, unit: 32 } as const;
