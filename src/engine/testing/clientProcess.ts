import { createInterface } from "node:readline";
import { openEngine } from "../index.ts";

/** Runs a client in a process of its own. It reads calls as lines, and writes answers and pushes as lines. */
const [dataDir = "", organisationFile = ""] = process.argv.slice(2);
const engine = openEngine({ dataDir, organisationFile, trial: true });
if (engine.initKelvoSDK("{}") !== 0) process.exit(1);

const write = (line: object) => process.stdout.write(`${JSON.stringify(line)}\n`);
engine.createPusher().on("kelvoSdkEvent", (event) => write({ event, time: Date.now() }));

for await (const line of createInterface({ input: process.stdin })) {
  const { command, argsText } = JSON.parse(line);
  engine.invoke(command, argsText, (answer) => write({ answer }));
}
process.exit();
