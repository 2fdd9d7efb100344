/**
 * The page's end of the road to the host. The shell puts the real one into every page of ours;
 * tests use a small one of their own. Nothing but plain values survives the way.
 */
export interface HostChannel {
  /** One way: nobody answers. Messages arrive in the order they were sent. */
  send(name: string, ...args: unknown[]): void;
  /** Answered. Fails with the host's error text. */
  invoke(name: string, ...args: unknown[]): Promise<unknown>;
  /** The page stands still until the host has answered. */
  invokeSync(name: string, ...args: unknown[]): unknown;
  on(name: string, listener: PageListener): void;
  once(name: string, listener: PageListener): void;
  /** Without a listener every listener of the name goes. */
  off(name: string, listener?: PageListener): void;
}

// biome-ignore lint/suspicious/noExplicitAny: a listener declares the arguments of its own message
export type PageListener = (...args: any[]) => void;
