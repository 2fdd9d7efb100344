import { onBeforeUnmount, onMounted, type Ref, readonly, ref } from "vue";

/** The width of the column for messages: pictures take their size from it before they are there. */
export function useColumn(
  view: Readonly<Ref<HTMLElement | null>>,
  list: Readonly<Ref<HTMLElement | null>>,
  /** The view or its rows have another size. */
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
