import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Reads one file of an npm package without adding the package to the project. For scripts that are rarely run. */
export function fileOfPackage(name: string, path: string): string {
  const folder = mkdtempSync(join(tmpdir(), "package-"));
  try {
    const archive = execFileSync("npm", ["pack", "--silent", name], { cwd: folder, encoding: "utf8" }).trim();
    execFileSync("tar", ["-xzf", archive], { cwd: folder });
    return readFileSync(join(folder, "package", path), "utf8");
  } finally {
    rmSync(folder, { recursive: true });
  }
}
