/** 64-bit ids lose their last digits as numbers. */
export function transToBigInt(integer: number | string): bigint {
  // BigInt itself takes the empty text for 0.
  if (typeof integer === "string" && !/^-?\d+$/.test(integer)) throw new SyntaxError(`"${integer}" is no integer`);
  return BigInt(integer);
}

/** 1, 0 or -1 as `a` is greater, equal or smaller; nothing when one of them is no integer. */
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
