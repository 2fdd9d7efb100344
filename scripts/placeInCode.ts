/**
 * Pages log the places of their faults in the built scripts. This prints the log's lines that are piped into it
 * with the places in the sources that `dist` was built from.
 */
import { existsSync, readFileSync } from "node:fs";
import { SourceMap } from "node:module";
import { text } from "node:stream/consumers";

export function withPlacesInCode(lines: string): string {
  return lines.replace(/[^\s(]*\/(assets\/[\w.-]+\.js):(\d+):(\d+)/g, (place, file: string, line, column) => {
    const map = `dist/${file}.map`;
    if (!existsSync(map)) return place;
    const origin = new SourceMap(JSON.parse(readFileSync(map, "utf8"))).findOrigin(Number(line), Number(column));
    return "fileName" in origin ? `${origin.fileName.replace(/^(\.\.\/)+/, "")}:${origin.lineNumber}` : place;
  });
}

if (import.meta.main) process.stdout.write(withPlacesInCode(await text(process.stdin)));
