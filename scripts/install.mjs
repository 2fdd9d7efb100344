// Installs what the client lacks on this machine. It runs before anything is installed: plain Node 18, no packages.
// Arguments say what else is wanted: "build" (an up-to-date one), "start" (the same, or the last one where this user
// cannot build), "display" (a virtual one, whatever the machine has).
import { spawnSync } from "node:child_process";
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
} from "node:fs";
import { basename, delimiter, join, resolve } from "node:path";

const BUILT_FOLDERS = ["src", "i18n", "static"];
const BUILT_FILES = ["package.json", "package-lock.json", "vite.config.ts", "vite.host.config.ts"];
const EMOJI = "und-zsye"; // fonts with emoji list this name among their languages
/** Node goes on without it where it does not exist. */
const SYSTEM_CERTIFICATES = "/etc/ssl/certs/ca-certificates.crt";
const NODE = "node_modules/.bin/node";
const BUILT = "dist/current/pages/index.html";
const wanted = process.argv.slice(2);

const missing = missingDebianPackages();
if (missing.length > 0) installDebianPackages(missing);
const isBuildWanted = wanted.includes("build") || wanted.includes("start");
const closed = [".", "node_modules", "dist"].filter(
  (folder) => existsSync(folder) && !isAllowed(folder, constants.W_OK),
);
if (isBuildWanted && closed.length > 0) useWhatIsThere();
else {
  if (!npmPackagesFit()) installNpmPackages();
  if (isBuildWanted && !isBuildNew()) build();
}

function missingDebianPackages() {
  const display = wanted.includes("display") || !process.env.DISPLAY;
  return [
    !onPath(process.env.KELVO_BROWSER ?? "chromium") && "chromium chromium-l10n chromium-sandbox",
    !onPath("zenity") && "zenity", // file dialogs where the desktop has no portal
    !onPath("xdg-open") && "xdg-utils",
    wanted.includes("display") && !onPath("dbus-daemon") && "dbus-daemon", // tests have a desktop bus of their own
    !hasFontFor("zh") && "fontconfig fonts-noto-cjk",
    !hasFontFor(EMOJI) && "fonts-noto-color-emoji",
    display && !onPath("Xvfb") && "xvfb",
    display && !onPath("openbox") && "openbox",
  ]
    .filter(Boolean)
    .flatMap((names) => names.split(" "));
}

function onPath(program) {
  return process.env.PATH.split(delimiter).some((dir) => isAllowed(resolve(dir, program), constants.X_OK));
}

function isAllowed(path, use) {
  try {
    accessSync(path, use);
    return true;
  } catch {
    return false;
  }
}

function hasFontFor(language) {
  return spawnSync("fc-list", [`:lang=${language}`, "family"]).stdout?.length > 0;
}

function installDebianPackages(names) {
  console.log(`Installing ${names.join(", ")} …`);
  const sudo = process.stdin.isTTY ? ["sudo"] : ["sudo", "--non-interactive"];
  const apt = (...args) =>
    run([...(process.getuid() === 0 ? [] : sudo), "env", "DEBIAN_FRONTEND=noninteractive", "apt-get", "-qy", ...args]);
  // An unreachable package source does not matter if another one has the packages.
  const update = apt("update");
  const install = apt("install", "--no-install-recommends", ...names);
  if (install.failed) {
    const byHand = `Install by hand: sudo apt-get install ${names.join(" ")}`;
    giveUp(`Could not install ${names.join(", ")}`, update.output + install.output, byHand);
  }
}

/**
 * Whether the installed packages are those of the lock file. They are compared one by one, so that nothing is installed
 * again without need.
 */
function npmPackagesFit() {
  if (!existsSync(NODE)) return false;
  try {
    const installed = packagesOf("node_modules/.package-lock.json");
    return Object.entries(packagesOf("package-lock.json")).every(
      ([path, wanted]) =>
        path === "" ||
        installed[path]?.version === wanted.version ||
        (wanted.optional && !installed[path] && !isBuiltForThisMachine(wanted)),
    );
  } catch {
    return false;
  }
}

/** Packages bring a ready-built part for each kind of machine. npm may have left out even the one that is needed. */
function isBuiltForThisMachine({ os, cpu, libc = ["glibc"] }) {
  return Boolean(os?.includes(process.platform) && cpu?.includes(process.arch) && libc.includes("glibc"));
}

function packagesOf(file) {
  return JSON.parse(readFileSync(file, "utf8")).packages;
}

/**
 * npm leaves out ready-built parts of packages when they need a newer Node than its own, which may be that of the
 * distribution. So the project's Node is fetched first, and runs npm. It is a second copy of it: the one in
 * `node_modules` is replaced by this installation.
 */
function installNpmPackages() {
  console.log("Installing npm packages …");
  mkdirSync("dist", { recursive: true });
  const folders = resolve("dist/node-"); // the system's folder for such files may be closed to programs
  for (const name of readdirSync("dist").filter((name) => name.startsWith(basename(folders))))
    rmSync(join("dist", name), { recursive: true }); // left by an installation that was interrupted
  const folder = mkdtempSync(folders);
  const PATH = [join(folder, "node_modules/.bin"), process.env.PATH].join(delimiter);
  // Networks may have certificates of their own, which only the system knows. The distribution's Node trusts them anyway.
  const env = { PATH, NODE_EXTRA_CA_CERTS: process.env.NODE_EXTRA_CA_CERTS || SYSTEM_CERTIFICATES };
  const npm = (...args) => run(["npm", ...args, "--loglevel=error"], env);
  const { version } = packagesOf("package-lock.json")["node_modules/node"];
  const fetched = npm("install", "--prefix", folder, `node-linux-${process.arch}@${version}`);
  const { failed, output } = fetched.failed ? fetched : npm("ci");
  rmSync(folder, { recursive: true });
  // By hand, "npm ci" would run with the machine's own Node and leave out parts.
  if (failed) giveUp("Could not install the npm packages", output, "Try again: npm start");
}

/** The latest build fits the packages that were installed with it, even when both are older than the sources. */
function useWhatIsThere() {
  if (npmPackagesFit() && isBuildNew()) return;
  const isBuilt = existsSync(NODE) && existsSync(BUILT);
  if (isBuilt && wanted.includes("start")) {
    console.log(`The client starts as it was last built, without later changes. ${wayToBuild()}`);
  } else {
    console.error(`The client ${isBuilt ? "cannot be brought up to date" : "has not been built yet"}. ${wayToBuild()}`);
    process.exit(1);
  }
}

function wayToBuild() {
  // Somebody else may have put the client here for all users of the machine.
  if (closed.includes(".")) {
    return `Its owner can bring it up to date by "node scripts/prepare.mjs build" in ${process.cwd()}.`;
  }
  const nameOf = (uid) => spawnSync("id", ["-nu", uid], { encoding: "utf8" }).stdout.trim() || uid;
  const folders = closed.map((folder) => `"${resolve(folder)}"`).join(" ");
  const owner = nameOf(statSync(closed[0]).uid);
  return `${owner} owns ${closed.join(" and ")} here, as after a start with sudo. Take it back: sudo chown -R ${nameOf(process.getuid())} ${folders}`;
}

function isBuildNew() {
  const built = modified(BUILT);
  // A removed file changes the time of its folder, so folders are compared too.
  const sources = BUILT_FOLDERS.flatMap((folder) => [
    folder,
    ...readdirSync(folder, { recursive: true }).map((name) => join(folder, name)),
  ]);
  return [...BUILT_FILES, ...sources].every((path) => modified(path) < built);
}

function modified(path) {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

function build() {
  const { status } = spawnSync(NODE, ["scripts/build.ts"], { stdio: "inherit" });
  if (status !== 0) process.exit(1);
}

function run([program, ...args], env = {}) {
  const { status, error, stdout, stderr } = spawnSync(program, args, {
    stdio: ["inherit", "pipe", "pipe"],
    env: { ...process.env, ...env },
    encoding: "utf8",
    maxBuffer: Number.POSITIVE_INFINITY,
  });
  return { failed: status !== 0, output: error ? `E: ${program} is not installed\n` : stdout + stderr };
}

function giveUp(what, output, wayOut) {
  const [reason = output.trim()] = /^(E:|W: Failed|npm error|npm ERR!|sudo:).*/m.exec(output) ?? [];
  console.error(`${what} (${reason}). ${wayOut}`);
  process.exit(1);
}
