import type { WebUse, WebViewId } from "../bridge/webView.ts";
import type { ShellWindow } from "./types.ts";

/** What a page of a stranger is about to ask a server for. */
export interface WebRequest {
  /** Unknown for what stands in a page. */
  view: WebViewId | undefined;
  /** With what stands behind its "#", which no server is told. */
  url: string;
  /** A page is what the view shows, a document one that stands in it. */
  kind: "page" | "document" | "script";
  headers: Record<string, string>;
  /** Of the page that the view shows by now. */
  currentUrl: string;
}

export type WebVerdict =
  /** With these headers in the place of its own. */
  | { kind: "goOn"; headers?: Record<string, string> }
  | { kind: "redirect"; url: string }
  /** In the place of what the server would say. */
  | { kind: "answer"; contentType: string; body: string }
  /** `closesView`: the page has led out of the client. */
  | { kind: "refuse"; closesView?: boolean };

export interface WebCookie {
  name: string;
  value: string;
  /** Whose it is. */
  url: string;
  path?: string;
  domain?: string;
  secure?: boolean;
  httpOnly?: boolean;
  sameSite?: "Strict" | "Lax" | "None";
  /** In seconds; one that is over removes the cookie. */
  expires?: number;
}

/** Addresses of this machine never go through it. */
export type WebProxy = { mode: "direct" | "system" } | ProxyServer;

export interface ProxyServer {
  mode: "server";
  scheme: "http" | "socks5";
  host: string;
  port: number;
  /** Stands in every request as long as this proxy is in force. */
  mark?: string;
}

export interface ProxyAccount {
  username: string;
  password: string;
}

/** What web pages share: cookies, storage, and the way to their servers. */
export interface ShellWebSession {
  /** To be called before the first page. Requests go on unchanged when a judge fails. */
  serve(judges: WebJudges): void;
  setProxy(proxy: WebProxy): Promise<void>;
  setCookies(cookies: readonly WebCookie[]): Promise<void>;
  /** Removes all that sites have left here. */
  clear(): Promise<void>;
}

/** By the browser's names. */
export type WebPermission = "camera" | "microphone" | "geolocation" | "clipboard-read" | "notifications";

/** A page asks for what its site may not use yet. */
export interface WebWish {
  window: ShellWindow;
  view: WebViewId;
  origin: string;
  permissions: readonly (WebPermission | WebUse)[];
}

/** The host's say in what web pages do. */
export interface WebJudges {
  judge(request: WebRequest): Promise<WebVerdict>;
  /** For a proxy at this address, such as "http://proxy.example:8080". Nothing: nobody signs in there. */
  proxyAccount(origin: string): Promise<ProxyAccount | undefined>;
  mayUse(wish: WebWish): Promise<boolean>;
  /** The view shows another site from now on, or nothing any more. */
  visitEnded(view: WebViewId): void;
  /** When the browser of web pages starts. */
  proxy(): Promise<WebProxy>;
}
