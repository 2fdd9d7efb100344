/** Shortens a text in the middle so that it fits. Its end stays visible, because names of files often differ there. */
export function shortenMiddle(text: string, rows: number, width: number, widthOf: (text: string) => number): string {
  const letters = [...text];
  const whole = widthOf(text);
  const letter = Number((whole / letters.length).toFixed(2));
  const hasRoom = width === whole || width * rows + letter * (rows - 1) > whole;
  if (hasRoom || letters.length === 0 || width === 0) return text;

  const inOneRow = Math.ceil(width / letter);
  const end = `...${letters.slice(-Math.ceil(inOneRow / 2)).join("")}`;
  for (let left = inOneRow; left > 0; left--) {
    const shortened = letters.slice(0, Math.ceil(left * (rows - 0.5))).join("") + end;
    if (widthOf(shortened) < width * rows - letter * (rows - 1)) return shortened;
  }
  return end;
}
