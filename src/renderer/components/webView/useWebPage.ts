import { onScopeDispose, reactive, ref } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import type { MovedPage, NewWebWindow, WebLoadFailure } from "../../../bridge/webView.ts";
import { BrowserFromType } from "../../../common/browserWindows.ts";
import { inTime } from "../../../common/inTime.ts";
import { toParams, withoutQuery } from "../../../common/urlHelper.ts";
import { agrees, ask } from "../../lib/appHelper.ts";
import { openBeside } from "../../lib/browserWindows.ts";
import { addressFor } from "../../lib/links/addresses.ts";
import { tellFailure } from "../../lib/links/clicks.ts";
import { warn } from "../../lib/log.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";
import { followScheme } from "./followScheme.ts";
import { pageFacts } from "./pageFacts.ts";
import { userAgentFor } from "./userAgent.ts";
import type { WebViewHandle, WebviewNav, WebviewOption } from "./webPage.ts";

/** The engine's code for an address that needs no sign-in. */
const NEEDS_NO_SIGN_IN = 75;
const CRASHED = "ERR_CRASHED";
const AGAIN_AFTER_MS = 500;
/** The organisation's sign-in adds this to an address that has to be loaded once more. */
const SIGNED_IN_MARK = "#mivora_redirect";

/** Loads a foreign page, and keeps what the client knows about it. */
export function useWebPage(option: WebviewOption, view: () => WebViewHandle | null, close: () => void) {
  const user = useUser();
  const facts = pageFacts(view, option, () => ({ askedAddress, firstAddress }));
  const { moved } = option;
  const failure = ref(moved?.failure);
  const nav = reactive<WebviewNav>({
    title: option.title,
    canGoBack: false,
    canGoForward: false,
    showLoading: true,
    forceHideMenu: ["0", "false"].includes(toParams(option.url)?.showOptionMenu ?? ""),
    showCopyItem: false,
    showShareItem: false,
    showBrowserItem: false,
    showcollectionItem: false,
    ...moved?.header,
  });

  let latestLoad = 0;
  /** The address that was wanted last, without what the client and the sign-in add to it. */
  let askedAddress = moved?.askedAddress || option.url;
  /** The address at which the latest load has ended. */
  let firstAddress = moved?.firstAddress ?? "";
  let isArriving = false;
  /** Both as they were when a page last arrived. They count again when the person stays there. */
  let arrived = moved && { askedAddress, firstAddress };
  /** Nothing has been loaded yet. */
  let isPreparing = !moved;
  /**
   * Whether a failed load may be repeated. Some first requests fail for a moment, and a sign-in may need a second load.
   */
  let mayTryAgain = true;
  let mayFollowSignIn = true;
  /** Given by the page that has opened this one, for the first load. */
  let { post, storage } = option;

  let later: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(later));

  async function loadUrl(wanted = askedAddress): Promise<void> {
    const load = ++latestLoad;
    askedAddress = wanted;
    clearTimeout(later);
    failure.value = undefined;
    nav.showLoading = true;
    isPreparing = true;
    const prepared = await inTime(prepare(wanted.replaceAll("\n", "")).catch(() => null));
    if (load !== latestLoad) return;
    isPreparing = false;
    if (!prepared) return fail(prepared === null ? "ERR_UNKNOWN" : "ERR_TIMED_OUT");
    firstAddress = URL.parse(prepared.url)?.href ?? prepared.url;
    isArriving = true;
    const options = { ...prepared.options, post, storage };
    post = storage = undefined; // sent only once, because a second time could place an order twice
    const leavesPage = await view()?.load(prepared.url, options);
    if (leavesPage !== false || load !== latestLoad || !arrived) return;
    ({ askedAddress, firstAddress } = arrived);
    isArriving = false;
    readHistory();
  }

  async function prepare(address: string) {
    const { code, data } = await request("workbench/checkOAuth", { url: address });
    // A posted form only goes to its own site. Somebody who could fill it in is signed in already.
    const target = (!post && data?.needOAuth && data.redirectUrl) || address;
    const [userAgent, url] = await Promise.all([
      userAgentFor(code !== NEEDS_NO_SIGN_IN, user.agencyname),
      addressFor(user.currUserInfo.userId!, target),
    ]);
    return { url, options: { userAgent, headers: { Referer: target } } };
  }

  function fail(name: string): void {
    failure.value = name;
    nav.showLoading = false;
  }

  /** The latest reload: whether the person has asked for it, and the error that was shown before. */
  let refreshed: { isAsked: boolean; failure?: string } = { isAsked: true };
  let isQuestionOpen = false;

  function refresh({ isAsked = true } = {}): void {
    refreshed = { isAsked, failure: failure.value };
    const address = view()?.currentUrl();
    const isFirst = !address || address === firstAddress;
    // A ticket works once, and a crashed page cannot be reloaded: load the address again.
    if (!address || (failure.value && isFirst)) return void loadUrl();
    if (failure.value === CRASHED) return void loadUrl(facts.currentAddress());
    failure.value = undefined;
    nav.showLoading = true;
    view()?.reload();
  }

  function readHistory(): void {
    const held = view();
    const address = held?.currentUrl() ?? "";
    // Before the first page there are only steps that led to it, such as the sign-in.
    nav.canGoBack = address !== firstAddress && Boolean(held?.canGoBack());
    nav.canGoForward = Boolean(held?.canGoForward());
  }

  /**
   * Pages without a title have their address as title. Its query is not shown, because it is only meant for the site.
   */
  function isAddress(title: string): boolean {
    const host = URL.parse(view()?.currentUrl() ?? "")?.host;
    return Boolean(host) && title.startsWith(`${host}/`);
  }

  const events = {
    attached: () => loadUrl(option.url),
    loadStarted() {
      nav.showLoading = true;
      readHistory();
    },
    loadStopped() {
      nav.showLoading = false;
      readHistory();
    },
    loadFinished() {
      mayTryAgain = false;
      if (!mayFollowSignIn || !view()?.currentUrl().endsWith(SIGNED_IN_MARK)) return;
      mayFollowSignIn = false;
      loadUrl();
    },
    loadFailed({ name, url }: WebLoadFailure) {
      if (name === "ERR_ABORTED") return;
      warn(`[webPage] ${name} ${withoutQuery(url)}`);
      if (name !== "ERR_FAILED" || !mayTryAgain) return fail(name);
      mayTryAgain = false;
      later = setTimeout(loadUrl, AGAIN_AFTER_MS);
    },
    committed(url: string) {
      failure.value = undefined; // the browser tries again by itself
      if (isArriving) firstAddress = url; // the sign-in may have changed the address
      isArriving = false;
      arrived = { askedAddress, firstAddress };
      readHistory();
    },
    navigatedInPage: readHistory,
    titleChanged(title: string) {
      if (title && !option.showFixedTitle) nav.title = isAddress(title) ? option.title || withoutQuery(title) : title;
      readHistory();
    },
    async newWindow(wanted: NewWebWindow) {
      const { url, opener, written } = wanted;
      const from = URL.parse(opener)?.origin ?? "";
      if (written === undefined && !/^https?:/.test(url)) return events.willNavigate(url, true, from);
      const { origin } = new URL(url);
      const storage = from === origin ? await facts.storageOf(origin) : undefined;
      await openBeside(wanted, BrowserFromType.webview, storage).catch(tellFailure);
    },
    async willNavigate(url: string, _isPage: boolean, origin: string) {
      if (await followScheme(url, origin, view())) close();
    },
    /**
     * The form of this page would have to be sent again, which could place an order twice. The person is asked; if the
     * client itself wanted the reload, the page is loaded without the form.
     */
    async formHeld() {
      nav.showLoading = false;
      if (!refreshed.isAsked) return loadUrl(facts.currentAddress());
      if (isQuestionOpen) return;
      isQuestionOpen = true;
      const message = t("刷新会再次提交此网页的表单，可能造成重复下单等情况");
      const mayRepeat = await agrees({ message, buttons: [t("取消"), t("重新提交")] });
      isQuestionOpen = false;
      if (mayRepeat) await view()?.reload({ withForm: true });
      else failure.value = refreshed.failure;
    },
    async hangs() {
      if (isQuestionOpen || !view()?.isShown()) return;
      isQuestionOpen = true;
      const message = t("网页没有响应。可以继续等待，或关闭后重新加载");
      // Enter may have been meant for the page. It presses the last button, which ends nothing.
      const answer = await ask({ type: "info", title: t("提示"), message, buttons: [t("关闭网页"), t("继续等待")] });
      isQuestionOpen = false;
      if (answer && "index" in answer && answer.index === 0) await view()?.endHanging();
    },
    closeAsked: close,
    crashed: () => fail(CRASHED),
  };

  /** The state of the page, for the window that it moves into. */
  function known(): Pick<MovedPage, "header" | "failure" | "askedAddress" | "firstAddress"> {
    const { forward: _, ...header } = nav;
    return { header, failure: failure.value, askedAddress, firstAddress };
  }

  return { nav, failure, facts, events, loadUrl, refresh, known, mayLeave: () => !isPreparing };
}
