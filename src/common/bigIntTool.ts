/** For 64-bit ids: a `number` cannot hold all their digits. */
export function transToBigInt(integer: number | string): bigint {
  // `BigInt("")` would be 0.
  if (typeof integer === "string" && !/^-?\d+$/.test(integer)) throw new SyntaxError(`"${integer}" is no integer`);
  return BigInt(integer);
}

/** 1, 0 or -1 if `a` is greater than, equal to or smaller than `b`. Undefined if one of them is no integer. */
export function bigIntMoreThanOther(a: number | string, b: number | string): 1 | 0 | -1 | undefined {
  try {
    const [first, second] = [transToBigInt(a), transToBigInt(b)];
    if (first === second) return 0;
    return first > second ? 1 : -1;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}
