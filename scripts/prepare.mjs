// Installs what the client lacks on this machine, by `install.mjs`: plain Node, no packages. Here is only what has to be
// known before. Even Node 12 has to understand this file, because others would only report a fault in its syntax.
const needed = { node: "18.17", npm: "9" };
const [, npm] = /\bnpm\/([\d.]+)/.exec(process.env.npm_config_user_agent) || [];
const found = { node: process.versions.node, npm };

const isOlder = (version, than) => version.localeCompare(than, "en", { numeric: true }) < 0;
const old = Object.keys(needed).filter((name) => found[name] && isOlder(found[name], needed[name]));
if (old.length === 0) import("./install.mjs");
else {
  const told = old.map((name) => `${name} ${needed[name]} or newer is needed, and this machine has ${found[name]}.`);
  console.error(told.join("\n"));
  process.exitCode = 1;
}
