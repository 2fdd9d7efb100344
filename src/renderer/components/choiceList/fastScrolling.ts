import { type InjectionKey, inject, onScopeDispose, provide, type Ref, ref, watch } from "vue";

/** Scrolling by more pixels than this between two frames is fast. */
const FAST_PX = 200;
const CALM_AFTER_MS = 100;

const key: InjectionKey<Readonly<Ref<boolean>>> = Symbol("isScrollingFast");

/**
 * For a list: tells its rows while they pass quickly. A single jump does not count, because its target should be seen.
 */
export function provideFastScrolling() {
  const isScrollingFast = ref(false);
  provide(key, isScrollingFast);
  let lastOffset = 0;
  let wasFast = false;
  let calm: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(calm));

  return function scrolled(offset: number): void {
    const isFast = Math.abs(offset - lastOffset) > FAST_PX;
    lastOffset = offset;
    if (isFast) {
      isScrollingFast.value = wasFast;
      clearTimeout(calm);
      calm = setTimeout(() => {
        isScrollingFast.value = false;
        wasFast = false;
      }, CALM_AFTER_MS);
    }
    wasFast = isFast || wasFast;
  };
}

/** For a row: becomes true when the row should be drawn, and stays so. */
export function useDrawn(): Readonly<Ref<boolean>> {
  const isScrollingFast = inject(key, ref(false));
  const isDrawn = ref(!isScrollingFast.value);
  if (!isDrawn.value) {
    const stop = watch(isScrollingFast, () => {
      isDrawn.value = true;
      stop();
    });
  }
  return isDrawn;
}
