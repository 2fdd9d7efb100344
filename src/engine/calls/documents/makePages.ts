/**
 * Runs as a process of its own: documents come from other people, and one that crashes its parser must not end the
 * client.
 */
import { extname } from "node:path";
import { EXIT, type KeepPage, ProgramMissing, pageKeeper, TooLarge } from "./pageFiles.ts";

const [source, folder] = process.argv.slice(2) as [string, string];

// The parent process holds the other end of the standard input. When that closes, the whole process group ends.
process.stdin.resume().on("end", () => process.kill(-process.pid, "SIGKILL"));

/** The libraries are large, so only the one that this document needs is loaded. */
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
