import type { Ref, ShallowRef } from "vue";
import type { FramePlace } from "../../../../bridge/webView.ts";
import type { pageFacts } from "../pageFacts.ts";
import type { WebViewHandle, WebviewNav, WebviewOption } from "../webPage.ts";
import type { Agents } from "./agents.ts";
import type { LocalFiles } from "./localFiles.ts";
import type { PageQuestion } from "./questions.ts";

/** A function of the client that web pages can call. */
export interface ScriptApi {
  /** Can be called without the signature of an application. */
  isFree: boolean;
  /** Shows something to the person outside of the page. */
  isNoticed?: boolean;
  /**
   * What sites outside of the organisation need for it: that the person can see their page, or has also clicked or
   * typed in it, or has done so since they last opened a window.
   */
  strangersNeed?: "sight" | "click" | "newClick";
  /** The field that holds the status of an answer. */
  statusIn: StatusField;
  /** The field that holds the status of a failure, if it is another one. */
  failureIn?: StatusField;
  /** Called once. Answers what the page gets, or nothing when it expects no answer. */
  run?(call: ScriptCall, host: ScriptHost): ScriptAnswer | undefined | Promise<ScriptAnswer | undefined>;
  /** For functions that report every event: `fire` sends a report. */
  listen?(call: ScriptCall, host: ScriptHost, fire: (answer: ScriptAnswer) => void): void;
}

type StatusField = "errMsg" | "err_msg";

export interface ScriptAnswer {
  /** Pages expect exactly these texts, including the misspelt one. */
  status: "ok" | "fail" | "cancel" | "cancle";
  fields?: Record<string, unknown>;
}

export const ok = (fields?: Record<string, unknown>): ScriptAnswer => ({ status: "ok", fields });

export const failed = (reason?: string, fields?: Record<string, unknown>): ScriptAnswer => ({
  status: "fail",
  fields: { ...(reason && { err_code: reason }), ...fields },
});

export interface ScriptCall extends FramePlace {
  name: string;
  /** The number of the call in its frame. */
  seq: number;
  /** Written by strangers, so every value can have any type. */
  params: Readonly<Record<string, unknown>>;
  /** The origin of the calling frame, which may be another site than the page. "null" stands for no site. */
  origin: string;
  /** The call comes from the page itself, not from a frame in it. */
  isPage: boolean;
  /** How often the person had clicked or typed in the view by then. */
  uses: number;
  /** Whether some of that was in the page that has called. */
  isUsed: boolean;
  /** Whether the person could see the view. */
  isInSight: boolean;
  /** Whether this site may call the function, until the page goes elsewhere. */
  mayCall(name: string): boolean;
  /** Whether the view still shows the page that has called. */
  isThere(): boolean;
  /** Files that this site has been given, until the page goes elsewhere. */
  files: LocalFiles;
  /** Gives the site further functions. Ignored when the view has gone elsewhere. */
  grant(names: readonly string[]): void;
}

/** The surroundings of the calling page. */
export interface ScriptHost {
  option: WebviewOption;
  nav: WebviewNav;
  facts: ReturnType<typeof pageFacts>;
  view(): WebViewHandle | null;
  loadUrl(url: string): Promise<void>;
  /** Closes the page's tab, and the window with its last tab. */
  close(): void;
  /** The page wants the organisation's watermark, whatever the settings say. */
  isMarkWanted: Ref<boolean>;
  agents: Agents;
  /** The question that is shown over the page. */
  question: ShallowRef<PageQuestion | undefined>;
}
