import type { WebUse, WebViewId } from "../../bridge/webView.ts";
import { i18n } from "../../common/translator.ts";
import type { PermissionRequest, ShellWebSession, WebPermission } from "../../shell/webSession.ts";
import type { AskInWindow } from "../dialogWindow.ts";

type Use = WebPermission | WebUse;

/** What any site may ask the person for, several at once. Everything else is only for the organisation's own sites. */
const NAMES: Partial<Record<Use, () => string>> = {
  camera: () => i18n.t("摄像头"),
  microphone: () => i18n.t("麦克风"),
  geolocation: () => i18n.t("位置"),
  "clipboard-read": () => i18n.t("剪贴板"),
};
/** What a site has to ask for separately, with the question. */
const DEEDS: Partial<Record<Use, (site: string) => string>> = {
  calls: (a) => i18n.t("“{a}”想要发起通话", { a }),
  programs: (a) => i18n.t("“{a}”想要打开其他程序", { a }),
};
const ALLOW = 0;
/**
 * After this many refusals in a row the view is not allowed to ask again. Otherwise two sites that open each other
 * could ask without end.
 */
const MOST_REFUSALS = 5;

interface Surroundings {
  /** Whether the site belongs to the organisation or to one of its applications. */
  isTrusted(origin: string): Promise<boolean>;
  ask: AskInWindow;
  inSight: ShellWebSession["inSight"];
}

/** Decides which permissions a site gets. The person is asked once for each visit. */
export function createPagePermissions({ isTrusted, ask, inSight }: Surroundings) {
  const answers = new Map<WebViewId, Map<string, Promise<boolean>>>();

  /** Refusals in a row for each view, whichever sites it has shown. */
  const refusals = new Map<WebViewId, number>();
  /** The latest question of each view. The next one waits for it. */
  const questions = new Map<WebViewId, Promise<unknown>>();

  /** Asks when the person can see the page. Nobody is asked for a page that has been left by then. */
  async function askPerson(request: PermissionRequest, permissions: Use[]): Promise<boolean> {
    const { view } = request;
    const visit = answers.get(view);
    const previous = questions.get(view);
    const answered = (async () => {
      await previous;
      return (await inSight(view)) && answers.get(view) === visit && askNow(request, permissions);
    })();
    questions.set(
      view,
      answered.catch(() => {}),
    );
    return answered;
  }

  async function askNow({ window, origin, view }: PermissionRequest, permissions: Use[]): Promise<boolean> {
    const refused = refusals.get(view) ?? 0;
    if (refused >= MOST_REFUSALS) return false;
    const site = URL.parse(origin)?.host ?? origin;
    const names = permissions.map((permission) => NAMES[permission]?.());
    const deed = permissions.map((permission) => DEEDS[permission]).find(Boolean);
    const message = deed?.(site) ?? i18n.t("“{a}”想要使用你的{b}", { a: site, b: names.join("、") });
    // A page can ask while the person is typing. Enter presses the last button, so that one refuses.
    const buttons = [i18n.t("允许"), i18n.t("拒绝")];
    const result = await ask(window, { title: i18n.t("提示"), message, buttons, isExpected: true });
    const isAllowed = result !== undefined && "index" in result && result.index === ALLOW;
    refusals.set(view, isAllowed ? 0 : refused + 1);
    return isAllowed;
  }

  return {
    async mayUse(request: PermissionRequest): Promise<boolean> {
      const { view, origin, permissions } = request;
      if (!URL.canParse(origin)) return false; // the page hides its origin, so the person could not be told who asks
      if (await isTrusted(origin)) return true;
      if (permissions.some((permission) => !NAMES[permission] && !DEEDS[permission])) return false;
      const known = answers.get(view) ?? new Map<string, Promise<boolean>>();
      answers.set(view, known);
      const open = permissions.filter((permission) => !known.has(`${origin} ${permission}`));
      const answer = open.length > 0 && askPerson(request, open);
      for (const permission of open) known.set(`${origin} ${permission}`, Promise.resolve(answer));
      const all = await Promise.all(permissions.map((permission) => known.get(`${origin} ${permission}`)));
      return all.every(Boolean);
    },
    /** To be called when the view shows another site or is closed. */
    endVisit: (view: WebViewId) => void answers.delete(view),
  };
}
