import { LANGUAGES } from "../../../common/texts.ts";
import { i18n, t } from "../../lib/translator.ts";
import type { CalendarTexts } from "./calendar.ts";

export function calendarTexts(): CalendarTexts {
  return {
    dow: 1,
    hourTip: t("选择小时"),
    minuteTip: t("选择分钟"),
    secondTip: t("选择秒数"),
    yearSuffix: LANGUAGES[i18n.locale].hasWordForYear ? t("年") : undefined,
    monthsHead: [
      t("1月"),
      t("2月"),
      t("3月"),
      t("4月"),
      t("5月"),
      t("6月"),
      t("7月"),
      t("8月"),
      t("9月"),
      t("10月"),
      t("11月"),
      t("12月"),
    ],
    months: [
      t("一月"),
      t("二月"),
      t("三月"),
      t("四月"),
      t("五月"),
      t("六月"),
      t("七月"),
      t("八月"),
      t("九月"),
      t("十月"),
      t("十一月"),
      t("十二月"),
    ],
    weeks: [t("一"), t("二"), t("三"), t("四"), t("五"), t("六"), t("日")],
    cancelTip: t("取消"),
    submitTip: t("确定"),
  };
}
