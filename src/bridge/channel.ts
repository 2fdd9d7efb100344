/**
 * The page's connection to the host. The shell puts the real one into every page of the client; tests use a small
 * replacement. Only plain data can be sent.
 */
export interface HostChannel {
  /** Sends a message without an answer. Messages arrive in the order in which they were sent. */
  send(name: string, ...args: unknown[]): void;
  /** Sends a request. Rejects with the text of the host's error. */
  invoke(name: string, ...args: unknown[]): Promise<unknown>;
  /** Blocks the page until the host has answered. */
  invokeSync(name: string, ...args: unknown[]): unknown;
  on(name: string, listener: PageListener): void;
  once(name: string, listener: PageListener): void;
  /** Without a listener, all listeners of this name are removed. */
  off(name: string, listener?: PageListener): void;
}

// biome-ignore lint/suspicious/noExplicitAny: a listener declares the arguments of its own message
export type PageListener = (...args: any[]) => void;
