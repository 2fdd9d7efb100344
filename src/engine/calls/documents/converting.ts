import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { DocumentShowError } from "../../../common/codes/call.ts";
import { i18n } from "../../../common/translator.ts";
import { Refusal } from "../../answers.ts";
import { EXIT } from "./pageFiles.ts";

const MAKER = join(import.meta.dirname, "makePages.ts");
const MADE_WITHIN_MS = 3 * 60_000;

/** Converts a document into one picture for each page, and writes them into the folder `folder`. */
export async function makePages(source: string, folder: string, signal: AbortSignal): Promise<void> {
  // A process group of its own, so that one signal also ends the programs that the process starts.
  const maker = spawn(process.execPath, [MAKER, source, folder], { detached: true, stdio: ["pipe", "ignore", "pipe"] });
  let complaint = "";
  maker.stderr.on("data", (text) => {
    complaint = `${complaint}${text}`.slice(0, 2000);
  });
  const end = () => maker.pid && maker.exitCode === null && process.kill(-maker.pid, "SIGKILL");
  const limit = setTimeout(end, MADE_WITHIN_MS);
  signal.addEventListener("abort", end);
  try {
    signal.throwIfAborted();
    const [code] = await once(maker, "close");
    signal.throwIfAborted();
    if (code === EXIT.tooLarge) throw new Refusal(DocumentShowError.tooLarge);
    if (code === EXIT.programMissing) {
      throw new Refusal(
        DocumentShowError.unreadable,
        i18n.t("演示Word、Excel和PowerPoint文件需要安装LibreOffice。也可以将文件转换为PDF后再演示"),
      );
    }
    if (code !== 0) throw new Refusal(DocumentShowError.unreadable, "", { complaint });
  } finally {
    clearTimeout(limit);
    signal.removeEventListener("abort", end);
    end();
  }
}
