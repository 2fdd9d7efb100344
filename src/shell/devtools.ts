import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";
import { reportFault } from "./faults.ts";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

type ParamsOf<Name extends keyof Commands> = Commands[Name]["paramsType"] extends []
  ? Record<string, never>
  : NonNullable<Commands[Name]["paramsType"][0]>;

interface Message {
  id?: number;
  method?: keyof Events;
  params?: unknown;
  sessionId?: string;
  result?: unknown;
  error?: { code: number; message: string; data?: string };
}

interface Question {
  method: string;
  sessionId: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

const UNKNOWN_METHOD = -32601;
const WRONG_PARAMETERS = -32602;
/** The browser also answers with `WRONG_PARAMETERS` when a page, request or dialog no longer exists. */
const SAYS_GONE = /^No |InterceptionId|not found|^Failed to find/;

/** The browser has refused a call, or has not answered it because the page or the browser itself has gone. */
export class BrowserError extends Error {}

type Listener = (params: never, sessionId: string | undefined) => void;

/** Speaks with the browser over its debugging pipe: JSON texts, each ended by a zero byte. */
export class DevTools {
  readonly #toBrowser: Writable;
  readonly #answers = new Map<number, Question>();
  readonly #listeners = new Map<string, Listener[]>();
  readonly #refused = new Set<string>();
  #lastId = 0;
  #unfinished: Buffer[] = [];

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser;
    toBrowser.on("error", () => {}); // the end of the browser is noticed by the exit of its process
    fromBrowser.on("error", () => {});
    fromBrowser.on("data", (data: Buffer) => this.#receive(data));
    fromBrowser.on("close", () => this.#end());
  }

  send<Name extends keyof Commands>(
    method: Name,
    params: ParamsOf<Name>,
    sessionId?: string,
  ): Promise<Commands[Name]["returnType"]> {
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#answers.set(id, { method, sessionId, resolve, reject });
      this.#toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  on<Name extends keyof Events>(
    name: Name,
    listener: (params: Events[Name][0], sessionId: string | undefined) => void,
  ) {
    this.#listeners.set(name, [...(this.#listeners.get(name) ?? []), listener]);
  }

  #receive(data: Buffer) {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...this.#unfinished, data.subarray(start, end)]).toString();
      this.#unfinished = [];
      start = end + 1;
      this.#handle(JSON.parse(text));
    }
    if (start < data.length) this.#unfinished.push(data.subarray(start));
  }

  #handle(message: Message) {
    if (message.method === "Target.detachedFromTarget")
      this.#giveUp(message.params as Events[typeof message.method][0]);
    if (message.method) {
      for (const hear of this.#listeners.get(message.method) ?? []) hear(message.params as never, message.sessionId);
      return;
    }
    const answer = message.id === undefined ? undefined : this.#answers.get(message.id);
    if (!answer || message.id === undefined) return;
    this.#answers.delete(message.id);
    if (message.error) answer.reject(this.#refusal(answer.method, message.error));
    else answer.resolve(message.result as never);
  }

  /** A newer browser may no longer know a call. Many callers ignore failures, so this is reported for all of them. */
  #refusal(method: string, { code, message, data = "" }: NonNullable<Message["error"]>): BrowserError {
    const isUnknown = code === UNKNOWN_METHOD || (code === WRONG_PARAMETERS && !SAYS_GONE.test(message));
    if (isUnknown && !this.#refused.has(method)) {
      this.#refused.add(method);
      reportFault(`The browser refuses ${method}`, `${message} ${data}`.trim());
    }
    return new BrowserError(message);
  }

  /** Rejects all calls for a page that has closed, because the browser never answers them. */
  #giveUp({ sessionId }: { sessionId: string }) {
    for (const [id, question] of this.#answers) {
      if (question.sessionId !== sessionId) continue;
      this.#answers.delete(id);
      question.reject(new BrowserError("The page has gone"));
    }
  }

  #end() {
    for (const { reject } of this.#answers.values()) reject(new BrowserError("The browser has ended"));
    this.#answers.clear();
  }
}
