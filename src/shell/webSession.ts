import type { WebUse, WebViewId } from "../bridge/webView.ts";
import type { ShellWindow } from "./types.ts";

/** A request of a web page, before it is sent to the server. */
export interface WebRequest {
  /** The view that makes the request. Missing for requests of documents inside a page. */
  view: WebViewId | undefined;
  /** The address with its fragment (the part after "#"), which is never sent to a server. */
  url: string;
  /** Whether the request is for the page of a view, for a document inside a page, or for a script. */
  kind: "page" | "document" | "script";
  headers: Record<string, string>;
  /** The address of the page that the view shows now. Empty before the first one. */
  currentUrl: string;
  /** How often the person has clicked or typed in the view. */
  uses: number;
  /** Whether some of that was in the page that is shown. */
  isUsed: boolean;
  /** Whether the person can see it. */
  isInSight: boolean;
}

export type WebVerdict =
  /** Sends the request. The given headers replace its own. */
  | { kind: "goOn"; headers?: Record<string, string> }
  /** `isMoved`: the site is there now, so it also gets a form that its own page sends. */
  | { kind: "redirect"; url: string; isMoved?: boolean }
  /** Gives this answer to the page instead of asking the server. */
  | { kind: "answer"; contentType: string; body: string }
  /** `closesView`: the page opens in another program, and the view has nothing to show. */
  | { kind: "refuse"; closesView?: boolean };

export interface WebCookie {
  name: string;
  value: string;
  /** The site to which the cookie belongs. */
  url: string;
  path?: string;
  domain?: string;
  secure?: boolean;
  httpOnly?: boolean;
  sameSite?: "Strict" | "Lax" | "None";
  /** The end of the cookie's validity in seconds since 1970. A time in the past removes the cookie. */
  expires?: number;
}

/** The proxy for web pages. Addresses of this machine never use it. */
export type WebProxy = { mode: "direct" | "system" } | ProxyServer;

export interface ProxyServer {
  mode: "server";
  scheme: "http" | "socks5";
  host: string;
  port: number;
  /** A text that marks every request as long as this proxy is used. */
  mark?: string;
}

export interface ProxyAccount {
  username: string;
  password: string;
}

/** What all web pages share: cookies, storage and the proxy. */
export interface ShellWebSession {
  /**
   * Sets who decides about requests. To be called before the first page opens. If a decision fails, the request is sent
   * unchanged.
   */
  serve(judges: WebJudges): void;
  /**
   * Resolves when the person can see the view, with false if it closes before that. A question of a page waits for
   * this.
   */
  inSight(view: WebViewId): Promise<boolean>;
  setProxy(proxy: WebProxy): Promise<void>;
  setCookies(cookies: readonly WebCookie[]): Promise<void>;
  /** Removes everything that sites have stored. */
  clear(): Promise<void>;
}

/** Permissions by the names that the browser uses. */
export type WebPermission = "camera" | "microphone" | "geolocation" | "clipboard-read" | "notifications";

/** A page asks for permissions that its site does not have yet. */
export interface PermissionRequest {
  window: ShellWindow;
  view: WebViewId;
  origin: string;
  permissions: readonly (WebPermission | WebUse)[];
}

/** The host's decisions about web pages. */
export interface WebJudges {
  judge(request: WebRequest): Promise<WebVerdict>;
  /**
   * User name and password for the proxy at this address, such as "http://proxy.example:8080". Nothing if it needs
   * none.
   */
  proxyAccount(origin: string): Promise<ProxyAccount | undefined>;
  /** Whether this address of the machine itself belongs to one of the organisation's sites. */
  isOwnSite(url: string): Promise<boolean>;
  mayUse(request: PermissionRequest): Promise<boolean>;
  /** Called when the view shows another site or is closed. */
  visitEnded(view: WebViewId): void;
  /** The proxy with which the browser of web pages starts. */
  proxy(): Promise<WebProxy>;
}
