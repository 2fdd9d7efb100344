import { open } from "node:fs/promises";
import { Worker } from "node:worker_threads";
import type { FileFindings } from "../../bridge/message.ts";
import { i18n, type Locale } from "../../common/translator.ts";
import { Cancelled, type Progress, type Report, reporter } from "../../fileSystem/progress.ts";
import type { Organisation } from "../data/organisation.ts";
import { beginCheck } from "./fileCheck.ts";

/** Files are transferred in parts of this size. Other commands and clients are served in between. */
export const PART = 1024 * 1024;
/** Smaller files are transferred faster without starting a thread. */
const WORTH_A_THREAD = 10 * PART;

/** A transfer between this machine and the organisation's file. */
export interface Move {
  way: "in" | "out";
  /** Id of the file in the organisation. */
  id: string;
  /** Path on this machine. */
  path: string;
  size: number;
  /** The safety check also checks the name. */
  name: string;
}

interface Options {
  report?: Report;
  signal?: AbortSignal;
}

/** The file has expired: only its name and size are left. */
export class Expired extends Error {}

/** Transfers a file and returns the result of the safety check, if the organisation has one. */
export async function move(organisation: Organisation, given: Move, options: Options = {}) {
  const { size, name } = given;
  const check = beginCheck(organisation, name);
  const tell = reporter(size, options.report ?? (() => {}));
  let moved = 0;
  const passed = (part: Uint8Array) => {
    check?.read(part);
    moved += part.length;
    tell(moved);
    if (options.signal?.aborted) throw new Cancelled();
  };
  await (given.way === "in" ? store : load)(organisation, given, passed);
  return check?.findings();
}

type Passed = (part: Uint8Array) => void;

async function store(organisation: Organisation, { id, path, size }: Move, passed: Passed): Promise<void> {
  await using file = await open(path);
  const bytes = new Uint8Array(PART);
  for (let place = 0, sent = 0; sent < size; place++) {
    const { bytesRead } = await file.read(bytes, 0, PART, sent);
    if (bytesRead === 0) throw new Error("The file has become shorter");
    const part = bytes.subarray(0, bytesRead);
    organisation.commit((change) => {
      change.run`INSERT INTO file_parts (file, place, bytes) VALUES (${id}, ${place}, ${part})`;
    });
    organisation.settle();
    sent += bytesRead;
    passed(part);
  }
}

async function load(organisation: Organisation, { id, path, size }: Move, passed: Passed): Promise<void> {
  await using file = await open(path, "wx");
  for (let place = 0, loaded = 0; loaded < size; place++) {
    const stored = organisation.row<{ bytes: Uint8Array }>`
      SELECT bytes FROM file_parts WHERE file = ${id} AND place = ${place}`;
    if (!stored) throw place === 0 ? new Expired() : new Error(`A part of the file ${id} is missing`);
    await file.appendFile(stored.bytes); // `write` would report success after a part if the disk is full
    loaded += stored.bytes.length;
    passed(stored.bytes);
  }
}

export interface MovingThreadData {
  organisationFile: string;
  given: Move;
  locale: Locale;
}

/** Messages from the thread. An error loses its class on the way, so `kind` names it. */
export type MovingMessage =
  | { progress: Progress }
  | { findings: FileFindings | undefined }
  | { failure: { kind: string; message: string; fields: object } };

/** Transfers large files in a thread, so that other commands wait neither for the disk nor for the safety check. */
export function moveFile(organisation: Organisation, given: Move, { report, signal }: Options = {}) {
  if (given.size <= WORTH_A_THREAD) return move(organisation, given, { report, signal });
  const workerData: MovingThreadData = { organisationFile: organisation.file, given, locale: i18n.locale };
  const thread = new Worker(new URL("./movingThread.ts", import.meta.url), { workerData });
  const stop = () => thread.postMessage("stop");
  signal?.addEventListener("abort", stop);
  return new Promise<FileFindings | undefined>((resolve, reject) => {
    thread.on("message", (message: MovingMessage) => {
      if ("progress" in message) report?.(message.progress);
      else if ("findings" in message) resolve(message.findings);
      else reject(failureOf(message.failure));
    });
    thread.on("error", reject);
    thread.on("exit", () => reject(new Error("The thread has ended too soon")));
  }).finally(() => signal?.removeEventListener("abort", stop));
}

function failureOf({ kind, message, fields }: Extract<MovingMessage, { failure: unknown }>["failure"]): Error {
  if (kind === Cancelled.name) return new Cancelled();
  return kind === Expired.name ? new Expired() : Object.assign(new Error(message), fields);
}
