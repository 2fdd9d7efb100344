import type { ResultOf } from "../../bridge/native.ts";
import type { ProxyAccount, WebProxy } from "../../shell/webSession.ts";

type ProxyInfo = ResultOf<"setting/getProxyInfo">["data"];

/** The proxy of web pages, from the settings of the person or the organisation. */
export function proxyFor(info: ProxyInfo): WebProxy {
  if (info.proxyHasSmartProxy) {
    const { proxySamrtServerAddress: host, proxySmartServerPort: port, proxyHeaderSmartProxyFlag: mark } = info;
    return { mode: "server", scheme: "http", host, port, mark };
  }
  const { proxyInnerBrowser, proxyUseBrowser, proxyType, proxyServerAddress: host, proxyServerPort: port } = info;
  if (!proxyInnerBrowser) return { mode: "direct" };
  if (proxyType && host) return { mode: "server", scheme: proxyType === "http" ? "http" : "socks5", host, port };
  return { mode: proxyUseBrowser ? "system" : "direct" };
}

/**
 * User name and password for the proxy at this address. They are given to no other proxy than the one in the settings.
 */
export function accountFor(info: ProxyInfo, origin: string): ProxyAccount | undefined {
  const proxy = proxyFor(info);
  const asking = URL.parse(origin);
  if (proxy.mode !== "server" || !asking) return undefined;
  const port = Number(asking.port) || (asking.protocol === "https:" ? 443 : 80);
  if (asking.hostname !== proxy.host.toLowerCase() || port !== proxy.port) return undefined;
  if (info.proxyHasSmartProxy) return { username: "", password: info.proxyHeaderSmartProxyFlag };
  return info.proxyAccount ? { username: info.proxyAccount, password: info.proxyPassword } : undefined;
}
