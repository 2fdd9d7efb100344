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
  /** Links to meetings name it. */
  serviceWebHost: "work.kelvo.example",
  /** The public sign-in pages of the messenger and of the service, and that of the organisation. */
  signInHosts: ["open.mivora.example", "open.kelvo.example", SIGN_IN_ADDRESS],
  /** Where the drive has its documents, beside the organisation's own server. */
  documentHosts: [] as readonly string[],
  /** What pages open beside themselves at an address that begins like this has a window of its own. */
  singleWindowUrls: [] as readonly string[],
  /** Pages written for the public service take the script by which they call the client from here. */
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
