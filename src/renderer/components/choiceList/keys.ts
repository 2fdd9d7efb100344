/** The row to which a key leads from `at` (-1: none). Nothing for other keys. */
export function placeAfter(key: string, at: number, count: number, rowsInSight: number): number | undefined {
  const places: Record<string, number> = {
    ArrowUp: at - 1,
    ArrowDown: at + 1,
    PageUp: at - rowsInSight,
    PageDown: at + rowsInSight,
    Home: 0,
    End: count - 1,
  };
  const place = places[key];
  return place === undefined ? undefined : Math.max(0, Math.min(place, count - 1));
}
