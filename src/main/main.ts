import { mkdirSync } from "node:fs";
import { startClient } from "./client.ts";
import { claimInstance } from "./instance.ts";
import { readOptions } from "./options.ts";

const args = process.argv.slice(2);
const options = readOptions(args, process.env);
mkdirSync(options.dataDir, { recursive: true, mode: 0o700 });

const instance = await claimInstance(options.dataDir, args.at(-1));
if (instance) await startClient(options, instance);
