import { type InjectionKey, inject, onScopeDispose, provide, type Ref, ref, watch } from "vue";

/** From one picture to the next. */
const FAST_PX = 200;
const CALM_AFTER_MS = 100;

const key: InjectionKey<Readonly<Ref<boolean>>> = Symbol("haste");

/** For a list: tells its rows when they fly by. One jump is none: somebody wants to see where it has led. */
export function provideHaste() {
  const isHasty = ref(false);
  provide(key, isHasty);
  let lastOffset = 0;
  let wasFast = false;
  let calm: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(calm));

  return function scrolled(offset: number): void {
    const isFast = Math.abs(offset - lastOffset) > FAST_PX;
    lastOffset = offset;
    if (isFast) {
      isHasty.value = wasFast;
      clearTimeout(calm);
      calm = setTimeout(() => {
        isHasty.value = false;
        wasFast = false;
      }, CALM_AFTER_MS);
    }
    wasFast = isFast || wasFast;
  };
}

/** For a row: true as soon as it is worth drawing. It stays so. */
export function useDrawn(): Readonly<Ref<boolean>> {
  const isHasty = inject(key, ref(false));
  const isDrawn = ref(!isHasty.value);
  if (!isDrawn.value) {
    const stop = watch(isHasty, () => {
      isDrawn.value = true;
      stop();
    });
  }
  return isDrawn;
}
