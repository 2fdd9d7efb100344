import type { Ref, ShallowRef } from "vue";
import type { FramePlace } from "../../../../bridge/webView.ts";
import type { pageFacts } from "../pageFacts.ts";
import type { WebViewHandle, WebviewNav, WebviewOption } from "../webPage.ts";
import type { Agents } from "./agents.ts";
import type { LocalFiles } from "./localFiles.ts";
import type { PageQuestion } from "./questions.ts";

/** Something that the scripts of web pages can have the client do. */
export interface ScriptApi {
  /** Also for pages that have not shown the signature of an application. */
  isFree: boolean;
  /** It puts something before the person, outside the page. */
  isNoticed?: boolean;
  /** Where its answers have their status. */
  statusIn: StatusField;
  /** Where those about a failure have it, if elsewhere. */
  failureIn?: StatusField;
  /** Ends with the one answer that the page gets, or with none. */
  run?(call: ScriptCall, host: ScriptHost): ScriptAnswer | undefined | Promise<ScriptAnswer | undefined>;
  /** For what a page wants to hear of each time: `fire` tells it. */
  listen?(call: ScriptCall, host: ScriptHost, fire: (answer: ScriptAnswer) => void): void;
}

type StatusField = "errMsg" | "err_msg";

export interface ScriptAnswer {
  /** Pages know the last one as it is written here. */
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
  /** The frame's own number for it. */
  seq: number;
  /** Strangers write them: any value may be anything. */
  params: Readonly<Record<string, unknown>>;
  /** Of the frame that calls: it may be another site than the page around it. "null" belongs to none. */
  origin: string;
  /** The view's own page calls, not one that stands in it. */
  isPage: boolean;
  /** How often somebody had clicked or typed in the view by then. */
  uses: number;
  /** Whether this site may call it as long as the page stands where it stands. */
  mayCall(name: string): boolean;
  /** Whether the view still shows the page that this came from. */
  isThere(): boolean;
  /** Those that it has got as long as the page stands where it stands. */
  files: LocalFiles;
  /** Comes to nothing once the view has gone elsewhere. */
  grant(names: readonly string[]): void;
}

/** What is around the page that calls. */
export interface ScriptHost {
  option: WebviewOption;
  nav: WebviewNav;
  facts: ReturnType<typeof pageFacts>;
  view(): WebViewHandle | null;
  loadUrl(url: string): Promise<void>;
  /** The page's tab, and the window with the last one. */
  close(): void;
  /** The organisation's mark lies over the page, whatever the settings say. */
  isMarkWanted: Ref<boolean>;
  agents: Agents;
  /** What somebody is asked over the page. */
  question: ShallowRef<PageQuestion | undefined>;
}
