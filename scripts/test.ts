/** Runs all checks and all tests, even after a failure, and prints a summary in the last line. */
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { JsonTestResults } from "vitest/node";

interface Result {
  passed: number;
  failed: number;
}

/** A step that takes longer than this counts as failed. */
const LONGEST_MS = 3_600_000;
const scratch = mkdtempSync(join(tmpdir(), "kelvo-tests-"));

const results = [
  ...(await Promise.all([
    check("types", ["vue-tsc", "--noEmit"]),
    check("lint", ["biome", "check", "--error-on-warnings", "--max-diagnostics=none"]),
    check("build", ["node", "scripts/build.ts"]).finally(makeTemplatesAhead),
    tests("unit"),
  ])),
  await tests("e2e"),
];

rmSync(scratch, { recursive: true });

const sum = (kind: keyof Result) => results.reduce((total, result) => total + result[kind], 0);
console.log(`${sum("passed")} passed, ${sum("failed")} failed`);
process.exitCode = sum("failed") > 0 ? 1 : 0;

async function check(name: string, command: string[]): Promise<Result> {
  return { passed: 0, failed: (await succeeds(name, command)) ? 0 : 1 };
}

/**
 * Prepares the data for the tests of the client while the other checks run, because later all tests would have to wait
 * for it. If this fails, the tests try it again.
 */
async function makeTemplatesAhead(): Promise<void> {
  const folder = join(scratch, "templates");
  if (await succeeds("templates", ["node", "e2e/templates.ts", folder])) process.env.KELVO_TEMPLATES = folder;
}

async function tests(kind: string): Promise<Result> {
  const file = join(scratch, `${kind}.json`);
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${file}`];
  const succeeded = await succeeds(`${kind} tests`, ["vitest", "run", `--project=${kind}*`, ...reporters]);
  const { numPassedTests: passed = 0, numFailedTests: failed = 0, testResults = [] } = readReport(file);
  for (const { status, title, failureMessages } of testResults.flatMap((result) => result.assertionResults)) {
    if (status !== "passed") continue;
    for (const failure of failureMessages ?? []) console.log(`  tried again: ${title}\n${ownLines(failure)}`);
  }
  // The run can also fail without a failed test, for example when a file cannot be loaded.
  return { passed, failed: succeeded ? failed : Math.max(failed, 1) };
}

function ownLines(stack: string): string {
  return stack.replace(/\n +at .*(node_modules|node:).*/g, "").replace(/^/gm, "    ");
}

function readReport(file: string): Partial<JsonTestResults> {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return {};
  }
}

/** Runs a step and reports its result. After a failure its whole output is printed. */
async function succeeds(name: string, [program = "", ...args]: string[]): Promise<boolean> {
  const start = performance.now();
  const env = { ...process.env, NO_COLOR: "1" };
  const step = spawn(`node_modules/.bin/${program}`, args, {
    stdio: ["ignore", "pipe", "pipe"],
    env,
    timeout: LONGEST_MS,
  });
  let output = "";
  for (const stream of [step.stdout, step.stderr]) stream.setEncoding("utf8").on("data", (text) => (output += text));
  const code = await new Promise<number | null>((resolve) => step.on("close", resolve));
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(code === 0 ? `${name}: good (${seconds} s)` : `${name}: FAILED (${seconds} s)\n${output}`);
  return code === 0;
}
