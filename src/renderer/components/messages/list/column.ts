import { onBeforeUnmount, onMounted, type Ref, readonly, ref } from "vue";

/** The width of the message column, which decides the size of pictures before they are loaded. */
export function useColumn(
  view: Readonly<Ref<HTMLElement | null>>,
  list: Readonly<Ref<HTMLElement | null>>,
  /** Called when the size of the view or its rows has changed. */
  changed: () => void,
) {
  const width = ref(0);
  const sizes = new ResizeObserver(() => {
    width.value = view.value?.clientWidth || width.value;
    changed();
  });
  onMounted(() => {
    width.value = view.value!.clientWidth;
    sizes.observe(view.value!);
    sizes.observe(list.value!);
  });
  onBeforeUnmount(() => sizes.disconnect());
  return readonly(width);
}
