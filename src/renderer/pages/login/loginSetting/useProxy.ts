import { computed, reactive, ref } from "vue";
import type { ProxySettings, ProxyType } from "../../../../bridge/commands/setting.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { inTime } from "../../../../common/inTime.ts";
import { isDomainPort } from "../../../lib/links/rules.ts";
import { isWin32 } from "../../../lib/platform.ts";
import { t } from "../../../lib/translator.ts";
import { untouched } from "./untouched.ts";

/** "browser": the settings of the system's browser. */
export type ProxyChoice = "" | ProxyType | "browser";

interface ProxyServer {
  address: string;
  port: string;
  account: string;
  password: string;
}

const NO_SERVER: Readonly<ProxyServer> = { address: "", port: "", account: "", password: "" };

/** The proxy settings. `close` closes the window. */
export function useProxy(close: () => void) {
  const choice = ref<ProxyChoice>("");
  const scopes = reactive({ proxyIm: false, proxyInnerBrowser: false, proxyVoip: false });
  const hasSmartProxy = ref(false);
  const problem = ref("");
  const isBusy = ref(false);
  /** Kept while another option is selected. */
  const own = reactive({ ...NO_SERVER });
  const browsers = ref(NO_SERVER);

  const isOwn = computed(() => choice.value === "http" || choice.value === "sock5s");
  const server = computed(() => {
    if (isOwn.value) return own;
    return choice.value === "browser" ? browsers.value : NO_SERVER;
  });

  async function load(): Promise<void> {
    const isServerUntouched = untouched(() => [choice.value, own]);
    const areScopesUntouched = untouched(() => scopes);
    const { code, data } = await request("setting/getProxyInfo");
    if (code !== 0) return;
    const stored = {
      address: data.proxyServerAddress,
      port: shownPort(data.proxyServerPort),
      account: data.proxyAccount,
      password: data.proxyPassword,
    };
    const { proxyIm, proxyInnerBrowser, proxyVoip } = data;
    if (areScopesUntouched()) Object.assign(scopes, { proxyIm, proxyInnerBrowser, proxyVoip });
    hasSmartProxy.value = data.proxyHasSmartProxy;
    if (!isServerUntouched()) return;
    if (isWin32() && data.proxyUseBrowser) {
      choice.value = "browser";
      browsers.value = stored;
    } else {
      choice.value = data.proxyType;
      Object.assign(own, stored);
    }
  }

  async function choose(next: ProxyChoice): Promise<void> {
    choice.value = next;
    if (next !== "browser" || browsers.value.address) return;
    const { code, data } = await request("settings/getSystemBrowserProxy", {});
    if (code === 0) browsers.value = { ...NO_SERVER, address: data.ip, port: shownPort(data.port) };
  }

  async function save(): Promise<void> {
    if (isBusy.value) return;
    problem.value = isOwn.value && !isComplete(own) ? t("请输入正确的服务器地址或端口") : "";
    if (problem.value) return;
    isBusy.value = true;
    const answer = await inTime(request("setting/setProxy", { ...settings(), proxyType: typeToStore(choice.value) }));
    isBusy.value = false;
    if (answer?.code === 0) close();
    else problem.value = t("代理设置出错了");
  }

  function settings(): ProxySettings {
    const { address, port, account, password } = server.value;
    return {
      ...scopes,
      proxyUseBrowser: choice.value === "browser",
      proxyServerAddress: address,
      proxyServerPort: Number(port),
      proxyAccount: account,
      proxyPassword: password,
    };
  }

  return { choice, scopes, hasSmartProxy, problem, isBusy, isOwn, server, load, choose, save };
}

function typeToStore(choice: ProxyChoice): "none" | ProxyType {
  return choice === "" || choice === "browser" ? "none" : choice;
}

/** A proxy of the local network may have a name without a domain. */
function isComplete({ address, port }: ProxyServer): boolean {
  return URL.canParse(`http://${address}`) && isDomainPort(port) && port !== "0";
}

function shownPort(port: number): string {
  return port ? String(port) : "";
}
