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
  ...zh_CN,
  zh_CN,
  zh_HK: {
    appName: "Kelvo",
    aboutDesc: "數據及計算服務私有化部署",
    appTypeWithCorp: "單位",
  },
  en_US: {
    appName: "Kelvo",
    aboutDesc: "Privatization deployment of data and computing services",
    appTypeWithCorp: "unit",
  },
} satisfies Record<Locale, BrandTexts> & Record<string, unknown>;
