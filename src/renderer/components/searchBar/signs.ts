export const LENS = "M19 11a8 8 0 1 1-16 0 8 8 0 0 1 16 0m2 10-4.300-4.300";
