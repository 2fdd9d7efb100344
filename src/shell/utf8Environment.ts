import { spawnSync } from "node:child_process";

/**
 * The environment for programs that read names and texts as the locale writes them. Some desktops have no locale, or one
 * that is not installed. Then Zenity refuses Chinese texts, and the browser crashes when somebody pastes a file with a
 * Chinese name.
 */
export function utf8Environment(): NodeJS.ProcessEnv {
  const letters = spawnSync("locale", ["charmap"], { encoding: "utf8" }).stdout?.trim();
  return letters && letters !== "UTF-8" ? { ...process.env, LC_ALL: "C.UTF-8" } : process.env;
}
