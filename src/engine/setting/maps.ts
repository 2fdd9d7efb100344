/*
 * Fetches map pictures from the service named in the policy `mapPictures` and keeps them as files
 * in the person's folder. A request is checked first, then looked up on disk, and only then
 * loaded, so a kept picture needs no network. Bad coordinates, an address that is not allowed and
 * a failed fetch end in the same refusal.
 */
import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import type { SettingCommands } from "../../bridge/commands/setting.ts";
import { fill } from "../../common/texts.ts";
import { placeIn } from "../../fileSystem/places.ts";
import { writeWhole } from "../../fileSystem/wholeFile.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Handlers } from "../context.ts";
import { policy } from "../profile/policies.ts";

const PATIENCE_MS = 10_000;
const LARGEST = 1024 * 1024;
const ENDINGS: Record<string, string> = { "image/png": ".png", "image/jpeg": ".jpg", "image/webp": ".webp" };
/**
 * The IPv6 address has brackets because `hostname` of a URL keeps them.
 */
const OWN_MACHINE = ["localhost", "127.0.0.1", "[::1]"];

/** Pages may not load anything from the internet, so the engine fetches and caches the pictures of maps. */
export const maps: Handlers<Pick<SettingCommands, "setting/hasMaps" | "setting/getMapPicture">> = {
  "setting/hasMaps": (_, { organisation }) => ({ hasMaps: policy(organisation, "mapPictures") !== "" }),

  "setting/getMapPicture": async ({ zoom, x, y }, { organisation, dataDir, me }) => {
    // A map has 2^zoom tiles on each side: at zoom 2 there are 4, so x and y go from 0 to 3.
    const most = 2 ** zoom;
    const isOnMap = [zoom, x, y].every((part) => Number.isInteger(part) && part >= 0) && x < most && y < most;
    const values = new Map(Object.entries({ zoom, x, y }));
    // A placeholder with another name becomes empty text. `URL.parse` gives null for an invalid
    // address instead of throwing, and the next line refuses it.
    const address = URL.parse(fill(policy(organisation, "mapPictures"), (name) => String(values.get(name) ?? "")));
    if (!isOnMap || !address || !isSafe(address)) throw new Refusal(FAILED);

    const folder = placeIn(dataDir, "people", me, "maps");
    // The hash covers the whole address, so pictures of a newly configured service do not mix with
    // those of the old one.
    const place = placeIn(folder, createHash("sha256").update(address.href).digest("hex"));
    // The type is known only after loading, so each possible ending is tried.
    const known = Object.values(ENDINGS).find((ending) => existsSync(place + ending));
    if (known) return { path: place + known };
    const { ending, bytes } = await load(address);
    await mkdir(folder, { recursive: true });
    return { path: await writeWhole(place + ending, (part) => writeFile(part, bytes)) };
  },
};

const isSafe = ({ protocol, hostname }: URL) =>
  protocol === "https:" || (protocol === "http:" && OWN_MACHINE.includes(hostname));

async function load(address: URL): Promise<{ ending: string; bytes: Uint8Array }> {
  // No redirects: the address tells which places people talk about, so only the configured service may get it.
  const options = { redirect: "error", signal: AbortSignal.timeout(PATIENCE_MS) } as const;
  const { ok, headers, body } = await fetch(address, options).catch(() => {
    throw new Refusal(FAILED);
  });
  // Parameters after a semicolon are cut off before the lookup. A type without an entry in
  // `ENDINGS` is refused, so an error page is not kept as a picture.
  const ending = ENDINGS[headers.get("content-type")?.split(";")[0] ?? ""];
  if (!ok || !ending || !body) throw new Refusal(FAILED);
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of body) {
    // Counted while the data arrives, so reading stops soon after the limit. Exactly 1 MiB still
    // passes.
    size += part.length;
    if (size > LARGEST) throw new Refusal(FAILED);
    parts.push(part);
  }
  return { ending, bytes: Buffer.concat(parts) };
}
