import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join, parse } from "node:path";
import { pathToFileURL } from "node:url";
import { placeIn } from "../../../fileSystem/places.ts";
import { type KeepPage, ProgramMissing } from "./pageFiles.ts";
import { pagesOfPdf } from "./pdfPages.ts";

/** Settings of the office program: no macros, and nothing is loaded that the document only refers to. */
const SETTINGS = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
${[
  ["Common/Security/Scripting", "DisableMacrosExecution", "true"],
  ["Common/Security/Scripting", "MacroSecurityLevel", "3"],
  ["Common/Security/Scripting", "BlockUntrustedRefererLinks", "true"],
  ["Writer/Content/Update", "Link", "2"],
  ["Calc/Content/Update", "Link", "2"],
]
  .map(
    ([path, name, value]) =>
      `<item oor:path="/org.openoffice.Office.${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
  )
  .join("\n")}
</oor:items>`;

/**
 * Converts with the office program of this machine. It gets a profile of its own, because one that is in use is locked.
 * Fails where none is installed.
 */
export async function pagesOfOffice(file: string, keep: KeepPage): Promise<void> {
  const folder = dirname(file);
  const profile = join(folder, "office");
  await mkdir(join(profile, "user"), { recursive: true });
  await writeFile(join(profile, "user", "registrymodifications.xcu"), SETTINGS);
  const profileOption = `-env:UserInstallation=${pathToFileURL(profile)}`;
  const options = ["--headless", "--norestore", "--convert-to", "pdf", "--outdir", folder];
  const program = spawn("soffice", [profileOption, ...options, file], { stdio: ["ignore", "ignore", "inherit"] });
  await once(program, "exit").catch((cause) => {
    throw new ProgramMissing("", { cause }); // it could not be started
  });
  await pagesOfPdf(placeIn(folder, `${parse(file).name}.pdf`), keep);
}
