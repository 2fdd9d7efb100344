/**
 * Pages and host log errors with positions in the built scripts. This script reads lines of the log from its input and
 * prints them with positions in the sources. `dist` has to have the build that was running.
 */
import { globSync, readFileSync } from "node:fs";
import { SourceMap } from "node:module";
import { text } from "node:stream/consumers";

export function withPlacesInCode(lines: string): string {
  return lines.replace(
    /[^\s(]*\/(assets|[\w-]+\/host)(\/[\w.-]+\.js):(\d+):(\d+)/g,
    (place, folder, file, line, column) => {
      const [map] = globSync(`dist/${folder === "assets" ? "*/pages/assets" : folder}${file}.map`);
      if (!map) return place;
      const origin = new SourceMap(JSON.parse(readFileSync(map, "utf8"))).findOrigin(Number(line), Number(column));
      return "fileName" in origin ? `${origin.fileName.replace(/^(\.\.\/)+/, "")}:${origin.lineNumber}` : place;
    },
  );
}

if (import.meta.main) process.stdout.write(withPlacesInCode(await text(process.stdin)));
