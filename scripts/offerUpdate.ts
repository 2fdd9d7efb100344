/**
 * Offers a newer client, for as long as it runs, to all clients of an organisation:
 * `node_modules/.bin/node scripts/offerUpdate.ts FILE [VERSION] [--forced] [--told]`.
 * The package is an empty one: whoever installs it gets nothing.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import type { VersionData } from "../src/bridge/update.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";

type Offer = Omit<VersionData, "hasNewVersion">;

interface Served {
  content: Buffer;
  /** Replaces the values that are computed from the content. */
  offer: Partial<Offer> & Pick<Offer, "version">;
  /** Sends the package. By default it is sent completely and at once. */
  send?: (answer: ServerResponse) => void;
}

/** Serves the package on this machine and offers it. Returns a function that withdraws the offer. */
export async function offerUpdate(organisationFile: string, { content, offer, send }: Served): Promise<() => void> {
  const server = createServer((_, answer) => {
    answer.setHeader("content-length", content.length);
    if (send) send(answer);
    else answer.end(content);
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  setOffer(organisationFile, {
    url: `http://127.0.0.1:${port}/kelvo.deb`,
    fileSize: content.length,
    sha256: createHash("sha256").update(content).digest("hex"),
    ...offer,
  });
  return () => {
    setOffer(organisationFile, null);
    server.closeAllConnections();
    server.close();
  };
}

function setOffer(file: string, offer: Offer | null): void {
  const organisation = openOrganisation(file);
  organisation.commit(
    (change) => change.run`UPDATE policies SET value = ${JSON.stringify(offer)} WHERE key = 'update'`,
  );
  organisation.close();
}

function emptyPackage(version: string): Buffer {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-package-"));
  const control = {
    Package: "kelvo-trial",
    Version: version,
    Architecture: "all",
    Maintainer: "Kelvo <kelvo@kelvo.example>",
    Description: "Nothing, to try updates with",
  };
  const lines = Object.entries(control).map(([name, value]) => `${name}: ${value}\n`);
  mkdirSync(join(folder, "content", "DEBIAN"), { recursive: true });
  writeFileSync(join(folder, "content", "DEBIAN", "control"), lines.join(""));
  execFileSync("dpkg-deb", ["--root-owner-group", "--build", "content", "kelvo.deb"], { cwd: folder });
  const content = readFileSync(join(folder, "kelvo.deb"));
  rmSync(folder, { recursive: true });
  return content;
}

if (import.meta.main) {
  const flag = { type: "boolean" } as const;
  const { positionals, values } = parseArgs({ allowPositionals: true, options: { forced: flag, told: flag } });
  const [file, version = "99.0"] = positionals;
  if (!file) throw new Error("Which organisation's file?");
  const offer = {
    version,
    title: "Kelvo",
    tips: "更快的搜索↵更清晰的图片↵修复若干问题",
    ...(values.forced && { type: 1 }),
    ...(values.told && { pushType: 1 }),
  };
  const takeBack = await offerUpdate(file, { content: emptyPackage(version), offer });
  console.log(`Version ${version} is offered until you press Ctrl+C.`);
  process.once("SIGINT", takeBack);
  process.once("SIGTERM", takeBack);
}
