const SEPARATORS = /[\s,;|/，；、。]+/;

/** Splits a typed or pasted list into names, without duplicates. */
export const namesIn = (text: string): string[] => [...new Set(text.split(SEPARATORS).filter(Boolean))];
