import { globSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

const files = globSync(["*.ts", "{bench,e2e,i18n,scripts,src}/**/*.{css,grit,js,json,mjs,ts,vue}"]);
const words = new Set(files.flatMap((file) => `${file} ${readFileSync(file, "utf8")}`.match(/\w+/g) ?? []));

const hasFile = (name: string) => files.some((file) => `/${file}`.endsWith(`/${name}`));

/** Paths and names in camel case; other words may be commands of the system. */
function isKnown(code: string): boolean {
  if (/^[\w/.]+\.(css|grit|mjs|ts|vue)$/.test(code)) return hasFile(code);
  const names = code.match(/\b[a-z]+[A-Z]\w*/g) ?? [];
  return names.every((name) => words.has(name));
}

// Whoever renames something rarely thinks of the guide.
test.each(globSync("docs/*.md"))("%s names only files and functions that exist", (page) => {
  const codes = [...readFileSync(page, "utf8").matchAll(/`([^`\n]+)`/g)].map(([, code = ""]) => code);
  expect(codes.filter((code) => !isKnown(code))).toEqual([]);
});
