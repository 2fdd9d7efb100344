/*
 * Asks the desktops named in the environment in their order, and takes the first answer. One that
 * is unknown, fails or leaves the question open is passed over, and in the end the language
 * decides.
 */
import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { placeIn } from "../fileSystem/places.ts";

export type ClockFormat = "12h" | "24h";

const clockOf = (hasTwelveHours: boolean): ClockFormat => (hasTwelveHours ? "12h" : "24h");

type Env = NodeJS.ProcessEnv;
const configOf = (env: Env, ...names: string[]) =>
  readFile(placeIn(env.XDG_CONFIG_HOME || join(homedir(), ".config"), ...names), "utf8");

/** Reads whether the clock in the desktop's panel shows 12 or 24 hours. Undefined if that depends on the language. */
const DESKTOPS: Record<string, (env: Env) => Promise<ClockFormat | undefined>> = {
  async GNOME(env) {
    const asked = ["get", "org.gnome.desktop.interface", "clock-format"];
    const { stdout } = await promisify(execFile)("gsettings", asked, { env, timeout: 2000 });
    return clockOf(stdout.includes("12h"));
  },
  async KDE(env) {
    // 0 stands for 12 hours and 2 for 24. With 1 nothing matches, which leaves the choice to the
    // language.
    const [, chosen] =
      /^use24hFormat=([02])$/m.exec(await configOf(env, "plasma-org.kde.plasma.desktop-appletsrc")) ?? [];
    return chosen ? clockOf(chosen === "0") : undefined;
  },
  async XFCE(env) {
    const panel = await configOf(env, "xfce4", "xfconf", "xfce-perchannel-xml", "xfce4-panel.xml");
    const [, pattern] = /"digital-(?:time-)?format" type="string" value="([^"]+)"/.exec(panel) ?? [];
    // These are the strftime codes of a 12-hour clock: "%l:%M %p" gives 12h. A panel without a
    // pattern counts as 24h.
    return clockOf(/%[IlpPr]/.test(pattern ?? ""));
  },
};

export async function desktopClock(env: Env = process.env): Promise<ClockFormat> {
  for (const name of (env.XDG_CURRENT_DESKTOP ?? "").split(":")) {
    const format = await DESKTOPS[name]?.(env).catch(() => undefined);
    if (format) return format;
  }
  const [language = ""] = (env.LC_ALL || env.LC_TIME || env.LANG || "").split(/[.@]/);
  // Intl would throw for "C" or an empty name.
  if (!/^[a-z]{2,3}(_[A-Z]{2})?$/.test(language)) return "12h";
  const { hour12 } = new Intl.DateTimeFormat(language.replace("_", "-"), { hour: "numeric" }).resolvedOptions();
  return clockOf(hour12 === true);
}
