/** Adds a view with a foreign page to the page of a running client, and records its events. */
import { createApp, h, ref } from "vue";
import { installPageHelpers } from "../src/bridge/pageHelpers.ts";
import type { WebSessionName, WebViewId } from "../src/bridge/webView.ts";
import WebView from "../src/renderer/components/webView/WebView.vue";
import { appHelper } from "../src/renderer/lib/appHelper.ts";

type View = InstanceType<typeof WebView>;

const HEADER = 40;
const EVENTS = ["attached", "ready", "loadStarted", "loadStopped", "loadFinished", "loadFailed", "committed"];
const FURTHER_EVENTS = ["navigatedInPage", "titleChanged", "faviconChanged", "newWindow", "willNavigate", "message"];
const LAST_EVENTS = ["screenFilled", "downloadChanged", "closeAsked", "crashed"];

function openWebViews(urls: string[], session?: WebSessionName, moved?: WebViewId) {
  const shown = ref(0);
  const views: View[] = [];
  const told: unknown[][] = [];
  const listeners = (view: number) =>
    Object.fromEntries(
      [...EVENTS, ...FURTHER_EVENTS, ...LAST_EVENTS].map((name) => [
        `on${name[0]?.toUpperCase()}${name.slice(1)}`,
        (...args: unknown[]) => told.push([view, name, ...args]),
      ]),
    );
  const style = { position: "fixed", inset: `${HEADER}px 0 0`, background: "var(--k-surface)" };
  const place = document.createElement("div");
  document.body.append(place);
  const app = createApp(() =>
    urls.map((src, view) =>
      h(WebView, {
        src,
        style,
        session,
        moved,
        isShown: shown.value === view,
        ref: (one) => (views[view] = one as View),
        ...listeners(view),
      }),
    ),
  );
  app.mount(place);
  const close = () => {
    app.unmount();
    place.remove();
  };
  const show = (view: number) => {
    shown.value = view;
  };
  return { views, told, show, close };
}

appHelper.init({ $toast: () => {} } as never); // the view uses nothing else of the frame

declare global {
  var openWebView: typeof openWebViews;
  var webView: ReturnType<typeof openWebViews>;
}
globalThis.openWebView = openWebViews;

installPageHelpers({
  send: ipcSend as never,
  invoke: ipcInvoke as never,
  invokeSync: ipcInvokeSync as never,
  on: ipcOn as never,
  once: ipcOnce as never,
  off: ipcRemoveListener as never,
});
