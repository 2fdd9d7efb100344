import { computed, onBeforeUnmount, ref } from "vue";
import { useUser } from "../../store/modules/User.ts";

const WAIT_SECONDS = 60;
const STEP_MS = 1000;

/** The countdown until another code can be requested. It continues while its page is left. */
export function useCodeCountdown(isPhone: boolean) {
  const { saveVerifyPausedPayload, loadVerifyPausedPayload, destroyedVerifyPausedPayload } = useUser();
  const left = ref(0);
  let step: ReturnType<typeof setInterval> | undefined;

  function follow(): void {
    const { time, count } = loadVerifyPausedPayload(isPhone) ?? { time: 0, count: 0 };
    // the clock may have been set back
    left.value = Math.max(0, count - Math.round(Math.abs(Date.now() - time) / STEP_MS));
    if (left.value === 0) clearInterval(step);
  }

  function run(): void {
    clearInterval(step);
    step = setInterval(follow, STEP_MS);
    follow();
  }

  run();
  onBeforeUnmount(() => clearInterval(step));

  return {
    left: computed(() => left.value),
    start(): void {
      saveVerifyPausedPayload({ isPhone, payload: { time: Date.now(), count: WAIT_SECONDS } });
      run();
    },
    stop(): void {
      destroyedVerifyPausedPayload(isPhone);
      follow();
    },
  };
}
