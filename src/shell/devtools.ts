import type { Readable, Writable } from "node:stream";
import type { Bounds, Point } from "../bridge/geometry.ts";

/** The browser's commands that the shell uses, with what they take and answer. */
interface Commands {
  "Browser.close": { params: Record<string, never>; result: void };
  "Browser.cancelDownload": { params: { guid: string }; result: void };
  "Browser.setDownloadBehavior": {
    params: { behavior: "allowAndName"; downloadPath: string; eventsEnabled: boolean; browserContextId?: string };
    result: void;
  };
  "Browser.setPermission": {
    params: {
      permission: { name: string };
      setting: "granted" | "denied" | "prompt";
      origin?: string;
      browserContextId?: string;
    };
    result: void;
  };
  "Browser.grantPermissions": { params: { origin: string; permissions: string[] }; result: void };
  "Extensions.loadUnpacked": { params: { path: string }; result: { id: string } };
  "Fetch.continueWithAuth": {
    params: {
      requestId: string;
      authChallengeResponse: {
        response: "CancelAuth" | "ProvideCredentials";
        username?: string;
        password?: string;
      };
    };
    result: void;
  };
  "Fetch.continueRequest": {
    params: {
      requestId: string;
      headers?: HeaderEntry[];
      method?: string;
      postData?: string;
      interceptResponse?: boolean;
    };
    result: void;
  };
  "Fetch.enable": {
    params: { patterns: { urlPattern: string; resourceType?: string }[]; handleAuthRequests?: boolean };
    result: void;
  };
  "Fetch.getResponseBody": { params: { requestId: string }; result: { body: string; base64Encoded: boolean } };
  "Fetch.failRequest": { params: { requestId: string; errorReason: string }; result: void };
  "Fetch.fulfillRequest": {
    params: {
      requestId: string;
      responseCode: number;
      responseHeaders: HeaderEntry[];
      body: string;
    };
    result: void;
  };
  "DOM.describeNode": { params: { backendNodeId: number }; result: { node: { attributes?: string[] } } };
  "DOM.getFileInfo": { params: { objectId: string }; result: { path: string } };
  "DOM.setFileInputFiles": { params: { files: string[]; backendNodeId: number }; result: void };
  "Input.dispatchKeyEvent": { params: { type: "rawKeyDown" | "keyUp"; commands?: string[] }; result: void };
  "Input.dispatchDragEvent": {
    params: Point & {
      type: "dragEnter" | "dragOver" | "drop";
      data: { items: { mimeType: string; data: string }[]; files: string[]; dragOperationsMask: number };
    };
    result: void;
  };
  "Page.captureScreenshot": { params: { clip: Bounds & { scale: number } }; result: { data: string } };
  "Emulation.setUserAgentOverride": { params: { userAgent: string }; result: void };
  "Page.addScriptToEvaluateOnNewDocument": {
    params: { source: string; worldName?: string };
    result: { identifier: string };
  };
  "Page.removeScriptToEvaluateOnNewDocument": { params: { identifier: string }; result: void };
  "Page.enable": { params: Record<string, never>; result: void };
  "Page.getNavigationHistory": {
    params: Record<string, never>;
    result: NavigationHistory;
  };
  "Page.handleJavaScriptDialog": { params: { accept: boolean; promptText?: string }; result: void };
  "Page.navigate": {
    params: { url: string; referrer?: string; referrerPolicy?: "strictOriginWhenCrossOrigin" };
    result: { errorText?: string };
  };
  "Page.navigateToHistoryEntry": { params: { entryId: number }; result: void };
  "Page.reload": { params: Record<string, never>; result: void };
  "Page.resetNavigationHistory": { params: Record<string, never>; result: void };
  "Page.setInterceptFileChooserDialog": { params: { enabled: boolean }; result: void };
  "Page.setLifecycleEventsEnabled": { params: { enabled: boolean }; result: void };
  "Page.stopLoading": { params: Record<string, never>; result: void };
  "Runtime.addBinding": { params: { name: string; executionContextName?: string }; result: void };
  "Runtime.enable": { params: Record<string, never>; result: void };
  "Runtime.evaluate": {
    params: {
      expression: string;
      contextId?: number;
      /** Used instead of `contextId`, whose number another process can use again later. */
      uniqueContextId?: string;
      userGesture?: boolean;
      returnByValue?: boolean;
      awaitPromise?: boolean;
      /** In milliseconds. */
      timeout?: number;
    };
    result: {
      result: { value?: unknown; objectId?: string };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    };
  };
  "Runtime.releaseObject": { params: { objectId: string }; result: void };
  "Runtime.runIfWaitingForDebugger": { params: Record<string, never>; result: void };
  "Storage.getCookies": { params: { browserContextId: string }; result: { cookies: BrowserCookie[] } };
  "Storage.setCookies": { params: { cookies: readonly object[] }; result: void };
  "Target.attachToTarget": { params: { targetId: string; flatten: true }; result: { sessionId: string } };
  "Target.createBrowserContext": { params: { proxyServer?: string }; result: { browserContextId: string } };
  "Target.createTarget": {
    params: { url: string; browserContextId: string; newWindow: true };
    result: { targetId: string };
  };
  "Target.disposeBrowserContext": { params: { browserContextId: string }; result: void };
  "Target.closeTarget": { params: { targetId: string }; result: void };
  "Target.getTargets": { params: Record<string, never>; result: { targetInfos: TargetInfo[] } };
  "Target.openDevTools": { params: { targetId: string }; result: { targetId: string } };
  "Target.setAutoAttach": {
    params: { autoAttach: boolean; waitForDebuggerOnStart: boolean; flatten: true };
    result: void;
  };
  "Target.setDiscoverTargets": { params: { discover: boolean }; result: void };
}

export interface HeaderEntry {
  name: string;
  value: string;
}

export interface BrowserCookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite?: string;
  expires: number;
  /** The cookie is deleted when the browser ends. */
  session: boolean;
}

export interface TargetInfo {
  targetId: string;
  type: string;
  title: string;
  url: string;
  /** The page that has opened this one. */
  openerId?: string;
}

export interface FrameInfo {
  id: string;
  parentId?: string;
  url: string;
  /** The address that could not be loaded, if the browser shows its own page about the failure. */
  unreachableUrl?: string;
}

export interface NavigationHistory {
  currentIndex: number;
  entries: { id: number; url: string }[];
}

export interface PausedRequest {
  requestId: string;
  frameId: string;
  resourceType: string;
  request: {
    url: string;
    /** Includes the "#". */
    urlFragment?: string;
    method: string;
    headers: Record<string, string>;
    postData?: string;
    /** Encoded in base64, without files. */
    postDataEntries?: { bytes?: string }[];
  };
  responseStatusCode?: number;
  responseHeaders?: HeaderEntry[];
  responseErrorReason?: string;
}

interface Events {
  "Browser.downloadWillBegin": { guid: string; frameId: string; url: string; suggestedFilename: string };
  "Browser.downloadProgress": {
    guid: string;
    receivedBytes: number;
    totalBytes: number;
    state: "inProgress" | "completed" | "canceled";
  };
  "Fetch.requestPaused": PausedRequest;
  "Fetch.authRequired": { requestId: string; authChallenge: { source?: "Server" | "Proxy"; origin: string } };
  "Page.domContentEventFired": Record<string, never>;
  "Page.frameNavigated": { frame: FrameInfo };
  "Page.frameStartedLoading": { frameId: string };
  /** "reload", "differentDocument" and others. */
  "Page.frameStartedNavigating": { frameId: string; navigationType: string };
  "Page.frameStoppedLoading": { frameId: string };
  "Page.loadEventFired": Record<string, never>;
  "Page.navigatedWithinDocument": { frameId: string; url: string };
  "Page.frameRequestedNavigation": {
    frameId: string;
    url: string;
    disposition: "currentTab" | "newTab" | "newWindow" | "download";
  };
  /** The features as the page has written them, such as "width=400". */
  "Page.windowOpen": { url: string; windowName: string; windowFeatures: string[] };
  "Page.fileChooserOpened": { mode: "selectSingle" | "selectMultiple"; backendNodeId?: number };
  "Page.javascriptDialogOpening": {
    type: "alert" | "confirm" | "prompt" | "beforeunload";
  };
  "Page.lifecycleEvent": { frameId: string; name: string };
  "Runtime.bindingCalled": { name: string; payload: string; executionContextId: number };
  "Runtime.executionContextCreated": {
    context: { id: number; uniqueId: string; origin: string; auxData: { isDefault: boolean; frameId: string } };
  };
  "Runtime.executionContextDestroyed": { executionContextId: number };
  "Runtime.executionContextsCleared": Record<string, never>;
  "Target.attachedToTarget": { sessionId: string; targetInfo: TargetInfo; waitingForDebugger: boolean };
  "Target.detachedFromTarget": { sessionId: string };
  "Target.targetCrashed": { targetId: string; status: string; errorCode: number };
  "Target.targetCreated": { targetInfo: TargetInfo };
  "Target.targetDestroyed": { targetId: string };
  "Target.targetInfoChanged": { targetInfo: TargetInfo };
}

interface Message {
  id?: number;
  method?: keyof Events;
  params?: unknown;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
}

interface Question {
  sessionId: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

type Listener = (params: never, sessionId: string | undefined) => void;

/** Speaks with the browser over its debugging pipe: JSON texts, each ended by a zero byte. */
export class DevTools {
  readonly #toBrowser: Writable;
  readonly #answers = new Map<number, Question>();
  readonly #listeners = new Map<string, Listener>();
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
    params: Commands[Name]["params"],
    sessionId?: string,
  ): Promise<Commands[Name]["result"]> {
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#answers.set(id, { sessionId, resolve, reject });
      this.#toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** Each event has a single listener, because each is handled in one place. */
  on<Name extends keyof Events>(name: Name, listener: (params: Events[Name], sessionId: string | undefined) => void) {
    this.#listeners.set(name, listener);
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
    if (message.method === "Target.detachedFromTarget") this.#giveUp(message.params as Events[typeof message.method]);
    if (message.method) {
      this.#listeners.get(message.method)?.(message.params as never, message.sessionId);
      return;
    }
    const answer = message.id === undefined ? undefined : this.#answers.get(message.id);
    if (!answer || message.id === undefined) return;
    this.#answers.delete(message.id);
    if (message.error) answer.reject(new Error(message.error.message));
    else answer.resolve(message.result as never);
  }

  /** Fails the commands that a page had not answered when it closed, because the browser never answers them. */
  #giveUp({ sessionId }: { sessionId: string }) {
    for (const [id, question] of this.#answers) {
      if (question.sessionId !== sessionId) continue;
      this.#answers.delete(id);
      question.reject(new Error("The page has gone"));
    }
  }

  #end() {
    for (const { reject } of this.#answers.values()) reject(new Error("The browser has ended"));
    this.#answers.clear();
  }
}
