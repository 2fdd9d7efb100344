/** Makes a PDF with A4 pages that show their numbers. */
export function drawPdf(pageCount: number): Buffer {
  // Index 0 becomes page 1, and the object numbers below are worked out from these page numbers.
  const numbers = Array.from({ length: pageCount }, (_, index) => index + 1);
  const drawn = numbers.map((number) => `BT /F 200 Tf 200 350 Td (${number}) Tj ET`);
  // An object's number is its index plus one: 1 to 3 are fixed, then page n takes 2n + 2 and its
  // content 2n + 3, so page 2 is objects 6 and 7.
  const objects = [
    "<< /Type /Catalog /Pages 2 0 R >>",
    `<< /Type /Pages /Count ${pageCount} /Kids [${numbers.map((number) => `${2 * number + 2} 0 R`).join(" ")}] >>`,
    "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
    ...drawn.flatMap((content, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F 3 0 R >> >> /Contents ${2 * index + 5} 0 R >>`,
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]),
  ];
  const places: number[] = [];
  let text = "%PDF-1.4\n";
  for (const [index, object] of objects.entries()) {
    // The text is pure ASCII, so its length is also the byte offset.
    places.push(text.length);
    text += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  // Joined with " \n", each entry has the 20 bytes that a cross-reference table requires.
  const entries = ["0000000000 65535 f", ...places.map((place) => `${String(place).padStart(10, "0")} 00000 n`)];
  const trailer = `<< /Size ${entries.length} /Root 1 0 R >>\nstartxref\n${text.length}\n%%EOF\n`;
  return Buffer.from(`${text}xref\n0 ${entries.length}\n${entries.join(" \n")} \ntrailer\n${trailer}`, "latin1");
}
