import { defineStore } from "pinia";
import { request } from "../../../bridge/ipcBridge.ts";
import type { ReportStringType } from "../../../common/codes/statistics.ts";

/** Tasks that run regularly while the client is used. Each answers whether it is done. */
export const useWakeupManeger = defineStore("wakeupManeger", () => {
  async function statisticReport(reportStringType: ReportStringType): Promise<boolean> {
    const { code } = await request("statistic/report", { reportStringType });
    return code === 0;
  }

  async function syncCorpConfig(): Promise<boolean> {
    const { code } = await request("profile/syncCorpConfig");
    return code === 0;
  }

  return { statisticReport, syncCorpConfig };
});
