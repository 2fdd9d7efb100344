import { SIGN_IN_ADDRESS } from "./serverHost.ts";
import type { Locale } from "./texts.ts";

/** The texts that a build for another organisation changes. */
interface BrandTexts {
  appName: string;
  aboutDesc: string;
  appTypeWithCorp: string;
}

const zh_CN: BrandTexts = {
  appName: "Kelvo",
  aboutDesc: "数据及计算服务私有化部署",
  appTypeWithCorp: "单位",
};

export const customizationConfig = {
  isI18nOpen: true,
  hideSettingBtn: false,
  customization: true,
  /** Host name in links to meetings. */
  serviceWebHost: "work.kelvo.example",
  /** Host names of sign-in pages: those of the messenger and the service, and the organisation's own. */
  signInHosts: ["open.mivora.example", "open.kelvo.example", SIGN_IN_ADDRESS],
  /** Further host names of online documents, besides the organisation's server. */
  documentHosts: [] as readonly string[],
  /** Addresses that begin like one of these are opened in a window of their own. */
  singleWindowUrls: [] as readonly string[],
  /** Pages for the public service load the script with the client's functions from this host. */
  scriptSdkHost: "res.mivora.example",
  ...zh_CN,
  zh_CN,
  zh_HK: {
    appName: "Kelvo",
    aboutDesc: "數據及計算服務私有化部署",
    appTypeWithCorp: "單位",
  },
  en_US: {
    appName: "Kelvo",
    aboutDesc: "Data and services on your organisation's own servers",
    appTypeWithCorp: "organisation",
  },
} satisfies Record<Locale, BrandTexts> & Record<string, unknown>;
