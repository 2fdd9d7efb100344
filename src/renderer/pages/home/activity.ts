import { onBeforeUnmount, watch } from "vue";
import * as kvtool from "../../lib/kvtool.ts";
import { isMac } from "../../lib/platform.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useWakeupManeger } from "../../store/modules/wakeupManeger.ts";

const INACTIVE_AFTER_MS = 12 * 60_000;
const REPORT_EVERY_MS = 30 * 60_000;
const DAY_MS = 24 * 60 * 60_000;

/** Reports whether the person is active, which the organisation counts. Without clicks for a while they are not. */
export function useActivity(): void {
  const message = useMessage();
  let inactive: ReturnType<typeof setTimeout> | undefined;
  let reports: ReturnType<typeof setInterval> | undefined;

  function stayActive(): void {
    clearTimeout(inactive);
    if (!isMac()) inactive = setTimeout(() => message.SET_APP_STATUS(false), INACTIVE_AFTER_MS);
  }

  function clicked(): void {
    message.SET_APP_STATUS(true);
    stayActive();
  }

  watch(
    () => message.appstatus,
    (isActive) => {
      clearInterval(reports);
      if (!isActive) return;
      stayActive();
      reports = setInterval(report, REPORT_EVERY_MS);
    },
  );
  stayActive();
  addEventListener("click", clicked, { capture: true });
  onBeforeUnmount(() => {
    removeEventListener("click", clicked, { capture: true });
    clearTimeout(inactive);
    clearInterval(reports);
  });
}

async function report(): Promise<void> {
  const [canReport, reportedAt] = await Promise.all([
    kvtool.get("statistic_can_report"),
    kvtool.get("statistic_report_time"),
  ]);
  if (!canReport || !reportedAt) return;
  const { statisticReport, syncCorpConfig } = useWakeupManeger();
  if (Date.now() - reportedAt > DAY_MS) {
    statisticReport("LocalWakeup");
    kvtool.set("statistic_report_time", Date.now());
  }
  await syncCorpConfig();
}
