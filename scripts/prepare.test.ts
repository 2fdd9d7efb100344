/*
 * Runs `scripts/prepare.mjs` as a child process and judges it by its exit status and output. A
 * temporary folder, made anew for each test, holds small shell scripts named like system programs,
 * and in most runs it comes first in the PATH, so a test decides what the machine seems to have
 * and how an installation ends. `prepare` runs in the repository itself, while `prepareIn` first
 * builds a small client folder, whose state a callback can still change just before the run.
 */
import { execFile, spawnSync } from "node:child_process";
import { chmodSync, copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { promisify } from "node:util";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

/**
 * Rejects if the program exits with anything but 0, so a failed installation fails the test
 * without a check of its own.
 */
const run = promisify(execFile);

let bin: string;

beforeEach(() => {
  bin = mkdtempSync(join(tmpdir(), "kelvo-bin-"));
  // Drops the first argument and runs the rest as the current user. The PATH is inherited, so the
  // scripts in `bin` are found from here too.
  program("sudo", 'shift; exec "$@"');
  program("npm", "exit 1"); // the tests must not change the packages with which they run
  program("fc-list", "echo Noto");
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(bin, { recursive: true });
});

/**
 * A second call with the same name replaces the script, so a test can override what `beforeEach`
 * has set up.
 */
function program(name: string, script: string) {
  writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`);
  chmodSync(join(bin, name), 0o755);
}

/** Runs the script on a machine that lacks only the browser. */
function prepare() {
  // No program has this name until a test creates it in `bin`.
  const env = { ...process.env, PATH: `${bin}:${process.env.PATH}`, KELVO_BROWSER: "missing-browser" };
  return spawnSync(process.execPath, ["scripts/prepare.mjs"], { env, encoding: "utf8" });
}

test("a package that cannot be installed is named in one line, with what to do", () => {
  program("apt-get", 'echo "W: Failed to fetch the list"; echo "E: Unable to locate package" >&2; exit 100');
  const { status, stderr } = prepare();
  expect(status).toBe(1);
  // The dot matches no line break and there is no `m` flag, so this also proves that the whole
  // error output is a single line.
  expect(stderr).toMatch(/^Could not install chromium.*Failed to fetch.*sudo apt-get install chromium.*\n$/);
});

test("missing packages are installed once", () => {
  // The "installation" puts an executable with the browser's name into `bin`. The second run finds
  // it there, so it has nothing to print.
  program("apt-get", `cp ${bin}/sudo ${bin}/missing-browser`);
  expect(prepare()).toMatchObject({ status: 0, stdout: expect.stringContaining("Installing chromium") });
  expect(prepare()).toMatchObject({ status: 0, stdout: "" });
});

test("if only a font for emoji is missing, one is installed", () => {
  program("missing-browser", "exit");
  // Answers only if the first argument ends in "zh", so the font for Chinese seems present and the
  // one for emoji does not.
  program("fc-list", 'case "$1" in *zh) echo Noto; esac');
  program("apt-get", "exit");
  expect(prepare()).toMatchObject({ status: 0, stdout: "Installing fonts-noto-color-emoji …\n" });
});

/** Root could write everywhere. */
const AS_ANYBODY = process.getuid?.() === 0 ? ["setpriv", "--bounding-set=-all", "--inh-caps=-all"] : [];

/** Runs it where the client was put, with sources that are newer than its build, if there is one. */
function prepareIn(folder: string, wanted: string, isBuilt: boolean, close: () => void) {
  const built = isBuilt ? ["dist/current/pages"] : [];
  const folders = ["src", "i18n", "static", "node_modules/.bin", ...built].map((name) => join(folder, name));
  for (const path of folders) mkdirSync(path, { recursive: true });
  writeFileSync(join(folder, "node_modules/.bin/node"), "");
  for (const name of built) writeFileSync(join(folder, name, "index.html"), "");
  writeFileSync(join(folder, "package.json"), "{}");
  // Has to come after all the writing above, because the callback may take away the right to write
  // here.
  close();
  // For root the command starts with `setpriv`, which drops the capabilities that would override
  // file modes. For others the list is empty and Node itself is the program. The script's path is
  // absolute because the run has another working directory.
  const [program = "", ...args] = [...AS_ANYBODY, process.execPath, resolve("scripts/prepare.mjs"), wanted];
  // `sudo` exists in `bin`, so the browser counts as present and the run gets on to the packages
  // and the build.
  const env = { ...process.env, PATH: `${bin}:${process.env.PATH}`, KELVO_BROWSER: "sudo" };
  return spawnSync(program, args, { cwd: folder, env, encoding: "utf8" });
}

test.each([
  ["starts as it was last built", "start", true, { status: 0, stderr: "" }],
  ["says who can build it when it never was", "start", false, { status: 1, stdout: "" }],
  ["is not brought up to date", "build", true, { status: 1, stdout: "" }],
])("in a folder of another user the client %s", (_, wanted, isBuilt, expected) => {
  const folder = join(bin, "client");
  const { status, stdout, stderr } = prepareIn(folder, wanted, isBuilt, () => chmodSync(folder, 0o555));
  // Without the right to write, `afterEach` could not empty the folder.
  chmodSync(folder, 0o755);
  expect({ status, stdout, stderr }).toMatchObject(expected);
  expect(stdout + stderr).toMatch(/^The client .* Its owner can .*\n$/);
});

test("build files of another user in the own folder are named, with the command to take them over", () => {
  const folder = join(bin, "client");
  const dist = join(folder, "dist");
  // Here the folder itself stays writable and only `dist` is closed, which calls for other advice
  // than in the test above.
  const { status, stderr } = prepareIn(folder, "build", true, () => chmodSync(dist, 0o555));
  chmodSync(dist, 0o755);
  expect(status).toBe(1);
  expect(stderr).toMatch(new RegExp(`\\w+ owns dist here,.*sudo chown -R \\w+ "${dist}"\n$`));
});

test.each([
  ["leaves alone packages that lack only parts for other machines", "other", { status: 0, stdout: "", stderr: "" }],
  [
    "installs again what lacks a part for this machine",
    process.arch,
    { status: 1, stdout: "Installing npm packages …\n" },
  ],
])("a start %s", (_, cpu, expected) => {
  const folder = join(bin, "client");
  // Both cases lack this part in `node_modules`. They differ only in `cpu`: "other" fits no
  // machine, so the part may be missing, while the architecture of this process makes it needed.
  const part = { version: "1.0.0", optional: true, os: ["linux"], cpu: [cpu] };
  const { status, stdout, stderr } = prepareIn(folder, "", true, () => {
    const wanted = { "": {}, "node_modules/node": { version: "24.0.0" }, "node_modules/part": part };
    // The list that npm keeps of what it has installed. `node` agrees with the lock file, so the
    // missing part is the only difference.
    const installed = { "node_modules/node": { version: "24.0.0" } };
    writeFileSync(join(folder, "package-lock.json"), JSON.stringify({ packages: wanted }));
    writeFileSync(join(folder, "node_modules/.package-lock.json"), JSON.stringify({ packages: installed }));
  });
  expect({ status, stdout, stderr }).toMatchObject(expected);
  if (status) expect(stderr).toMatch(/Try again: npm start\n$/); // by hand the part would be left out again
});

test.each([
  ["those that the machine trusts", undefined, "/etc/ssl/certs/ca-certificates.crt"],
  ["those that somebody has named", "/home/me/company.crt", "/home/me/company.crt"],
])("packages are fetched with certificates that Node does not bring: %s", (_, named, used) => {
  // Has to precede `prepareIn`, which copies `process.env`. With `undefined` the variable is
  // removed, even if the machine that runs the tests has it.
  vi.stubEnv("NODE_EXTRA_CA_CERTS", named);
  // Fails on purpose: the variable that npm was given then shows up in the reported error.
  program("npm", 'echo "E: $NODE_EXTRA_CA_CERTS"; exit 1');
  const { stderr } = prepareIn(join(bin, "client"), "", true, () => {
    const packages = { "node_modules/node": { version: "24.0.0" } };
    writeFileSync(join(bin, "client/package-lock.json"), JSON.stringify({ packages }));
  });
  expect(stderr).toContain(`(E: ${used})`);
});

/** Those of Debian 12. They read the lock file in their own way, and their Node is older than some packages want it. */
const OLDEST = [`node-linux-${process.arch}@18.20.4`, "npm@9.2.0"];
const INSTALLING_MS = 600_000;

test(
  "the oldest supported Node and npm install every package, with the parts for this machine",
  async () => {
    const folder = join(bin, "client");
    mkdirSync(folder);
    for (const name of ["package.json", "package-lock.json", ".npmrc"]) copyFileSync(name, join(folder, name));
    // Runs with the PATH of the tests, so this is the machine's own npm and not the failing script
    // in `bin`.
    await run("npm", ["install", "--prefix", bin, ...OLDEST]);

    // The old Node and npm come before `bin`, whose `npm` would fail, but `sudo` and `fc-list` are
    // still taken from there.
    const PATH = [join(bin, "node_modules/.bin"), bin, process.env.PATH].join(":");
    const options = { cwd: folder, env: { ...process.env, KELVO_BROWSER: "sudo", PATH } };
    expect(await run("node", [resolve("scripts/prepare.mjs")], options)).toMatchObject({ stderr: "" });
    // The version is printed only after both imports have succeeded, which they would not without
    // the native parts for this machine.
    const use = 'await import("sharp"); await import("vite"); console.log(process.version)';
    // This is the Node that was installed as a package, hence v24, although 18.20.4 ran the
    // script.
    const used = await run("node_modules/.bin/node", ["--input-type=module", "-e", use], options);
    expect(used.stdout).toMatch(/^v24/);
  },
  INSTALLING_MS,
);

test("a Node that is too old is reported before anything is installed", () => {
  // The npm version is read from this text, but the Node version from the running process. 8.19.4
  // sorts before 9, so the script ends before it loads the installer, and no programs in `bin` are
  // needed.
  const env = { ...process.env, npm_config_user_agent: "npm/8.19.4 node/v18.20.4 linux x64" };
  const { status, stdout, stderr } = spawnSync(process.execPath, ["scripts/prepare.mjs"], { env, encoding: "utf8" });
  expect([status, stdout, stderr]).toEqual([1, "", "npm 9 or newer is needed, and this machine has 8.19.4.\n"]);
});
