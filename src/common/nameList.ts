const SEPARATORS = /[\s,;|/，；、。]+/;

/** The names that stand in what somebody has typed or pasted, each once. */
export const namesIn = (text: string): string[] => [...new Set(text.split(SEPARATORS).filter(Boolean))];
