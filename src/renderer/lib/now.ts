import { onScopeDispose, type Ref, ref } from "vue";

const TICK_MS = 10_000;

const now = ref(Date.now());
let users = 0;
let timer: ReturnType<typeof setInterval> | undefined;

/** The current time, which updates itself. */
export function useNow(): Readonly<Ref<number>> {
  if (users++ === 0) {
    tick();
    timer = setInterval(tick, TICK_MS);
  }
  onScopeDispose(() => {
    if (--users === 0) clearInterval(timer);
  });
  return now;
}

function tick(): void {
  now.value = Date.now();
}
