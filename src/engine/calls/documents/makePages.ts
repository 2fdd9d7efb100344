/** A process of its own: the document may come from anywhere, and one that breaks its reader must not end the client. */
import { extname } from "node:path";
import { EXIT, type KeepPage, ProgramMissing, pageKeeper, TooLarge } from "./pageFiles.ts";

const [source, folder] = process.argv.slice(2) as [string, string];

// Whoever waits for the pages holds the other end. Programs that were started for them go too.
process.stdin.resume().on("end", () => process.kill(-process.pid, "SIGKILL"));

/** Each has libraries of its own, which take a moment to load. */
async function readDocument(keep: KeepPage): Promise<void> {
  switch (extname(source)) {
    case ".pdf":
      return (await import("./pdfPages.ts")).pagesOfPdf(source, keep);
    case ".txt":
      return (await import("./textPages.ts")).pagesOfText(source, keep);
    case ".jpg":
    case ".jpeg":
    case ".png":
    case ".bmp":
      return (await import("./picturePage.ts")).pageOfPicture(source, keep);
    default:
      return (await import("./officePages.ts")).pagesOfOffice(source, keep);
  }
}

try {
  await readDocument(pageKeeper(folder));
  process.exit(0);
} catch (error) {
  console.error(error);
  if (error instanceof TooLarge) process.exit(EXIT.tooLarge);
  process.exit(error instanceof ProgramMissing ? EXIT.programMissing : EXIT.other);
}
