import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Worker } from "node:worker_threads";
import { expect, vi } from "vitest";
import type { ArgsOf, Command, NativePush, ResultOf } from "../../bridge/native.ts";
import type { Pushes } from "../../bridge/pushes.ts";
import { openEngine } from "../index.ts";

export const PASSWORD = "qinghe123";

export interface Client {
  dataDir: string;
  ask<Name extends Command>(command: Name, args?: ArgsOf<Name>): Promise<ResultOf<Name>>;
  /** All pushes with this name so far. */
  heard<Name extends keyof Pushes>(name: Name): Pushes[Name][];
  /** Calls `heard` for each push with this name from now on. */
  onPush<Name extends keyof Pushes>(name: Name, heard: (push: Pushes[Name]) => void): void;
  /** The names of all pushes since the last call. Waits until everything that was announced has arrived. */
  news(): Promise<string[]>;
  signIn(account: string): Promise<void>;
  /** The last code that was shown as a notice. */
  lastCode(): Promise<string>;
  stop(): Promise<void>;
}

/** Clients of one organisation, each in a data folder of its own. */
export function createOrganisation() {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-organisation-"));
  const file = join(folder, "organisation.db");
  const clients: Promise<Client>[] = [];
  /** One client at a time, because the start of a thread does not tell to which client it belongs. */
  const client = (name: string): Promise<Client> => {
    const started = Promise.resolve(clients.at(-1)).then(() => startClient(join(folder, name), file));
    clients.push(started);
    return started;
  };
  return {
    folder,
    file,
    client,
    /** Starts a client and signs somebody in. */
    async signedIn(account: string): Promise<Client> {
      const own = await client(account);
      await own.signIn(account);
      return own;
    },
    async close(): Promise<void> {
      for (const started of clients) await (await started).stop();
      rmSync(folder, { recursive: true });
    },
  };
}

/** Starts an engine without windows. */
export async function startClient(dataDir: string, organisationFile: string): Promise<Client> {
  const thread = new Promise<Worker>((resolve) => process.once("worker", resolve));
  const engine = openEngine({ dataDir, organisationFile, trial: true });
  const worker = await thread;
  if (engine.initKelvoSDK("{}") !== 0) throw new Error("The engine does not start");
  const pushes: NativePush[] = [];
  const listeners = new EventEmitter();
  let told = 0;
  engine.createPusher().on("kelvoSdkEvent", (text) => {
    const { eventName, eventData } = JSON.parse(text);
    pushes.push({ eventName, eventData: JSON.parse(eventData) });
    listeners.emit(eventName, pushes.at(-1)?.eventData);
  });

  const client: Client = {
    dataDir,
    ask: (command, args) =>
      new Promise((resolve) =>
        engine.invoke(command, args && JSON.stringify(args), (text) => {
          const answer = JSON.parse(text);
          resolve({ ...answer, data: answer.data === undefined ? {} : JSON.parse(answer.data) });
        }),
      ),
    heard: <Name extends keyof Pushes>(name: Name) =>
      pushes.filter((push): push is NativePush<Name> => push.eventName === name).map(({ eventData }) => eventData),
    onPush: (name, heard) => void listeners.on(name, heard),
    async news() {
      const eventName = `test/${randomUUID()}`;
      await client.ask("debug/pushEvent", { eventName, eventData: {}, toAll: true });
      const isMark = (push: NativePush) => push.eventName.startsWith("test/");
      await vi.waitFor(() => expect(pushes.map((push) => push.eventName)).toContain(eventName));
      const fresh = pushes.slice(told).filter((push) => !isMark(push));
      told = pushes.length;
      return fresh.map((push) => push.eventName);
    },
    async signIn(account) {
      const { code } = await client.ask("profile/login", { account, password: PASSWORD });
      if (code !== 0) throw new Error(`${account} cannot sign in: ${code}`);
    },
    async lastCode() {
      const { data } = await client.ask("debug/lastNotice");
      return /\d{6}/.exec(data.text.replace(/\+\d+ \d+/, ""))?.[0] ?? "";
    },
    stop: async () => void (await worker.terminate()),
  };
  return client;
}
