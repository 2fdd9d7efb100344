import { execFile } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { customizationConfig } from "../common/customizationConfig.ts";
import { getLangResPath } from "../common/translator.ts";
import { APP_SCHEME, type StartOptions } from "./options.ts";

export const DESKTOP_ENTRY = "kelvo.desktop";
const ROOT = join(import.meta.dirname, "../..");

/**
 * Makes the desktop hand links of the app scheme to this program. Its menu then starts the client too, and finds the
 * organisation that this one uses.
 */
export function registerAppScheme({ organisationFile }: StartOptions, log: (text: string) => void): void {
  const main = join(import.meta.dirname, "main.js");
  const command = [process.execPath, main, "--organisation", organisationFile, "--", "%u"];
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local/share"), "applications");
  const entry = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${customizationConfig.appName}`,
    `Exec=${command.map(quote).join(" ")}`,
    // Task bars show the icon named here. The browser gives its windows only a tiny one.
    `Icon=${join(ROOT, getLangResPath("logo/logo.svg"))}`,
    "StartupWMClass=Kelvo",
    "Categories=Network;InstantMessaging;",
    `MimeType=x-scheme-handler/${APP_SCHEME};`,
    "",
  ].join("\n");
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, DESKTOP_ENTRY), entry);
  } catch (error) {
    log(`[app] scheme not registered: ${error}`);
    return;
  }
  execFile("xdg-mime", ["default", DESKTOP_ENTRY, `x-scheme-handler/${APP_SCHEME}`], (error) => {
    if (error) log(`[app] scheme not registered: ${error.message}`);
  });
}

/**
 * Quotes an argument by the rules of desktop entries, if it has to be: with a window manager alone, `xdg-open` takes
 * quotes for a part of the name. The desktop puts the link in the place of "%u".
 */
function quote(argument: string): string {
  if (argument === "%u" || /^[\w./-]+$/.test(argument)) return argument;
  return `"${argument.replace(/["`$\\]/g, "\\$&").replaceAll("%", "%%")}"`;
}
