import { type Component, defineComponent, h, onBeforeUnmount, shallowRef } from "vue";
import { leadToField, leavingField } from "./typingAhead.ts";

const loaders: (() => Promise<unknown>)[] = [];

/**
 * A part whose code is loaded when it is first shown, and in which people type at once, such as a picker. What they type
 * until then is kept for it. To be called outside of `setup`, which runs anew for each text box, and mostly after code was
 * loaded ahead.
 */
export function defineFieldPart<Part extends Component>(
  load: () => Promise<{ default: Part }>,
  takesKeys = () => true,
): Part {
  // Shown without another `import`: even for loaded code a busy browser answers that only after the next keys.
  const loaded = shallowRef<Component>();
  const loadOnce = async () => {
    loaded.value ??= (await load()).default;
    return true;
  };
  loaders.push(loadOnce);
  const part = defineComponent({
    inheritAttrs: false,
    setup(_, { attrs, slots }) {
      if (!loaded.value && takesKeys()) {
        leadToField(loadOnce);
        onBeforeUnmount(leavingField());
      } else loadOnce();
      return () => loaded.value && h(loaded.value, attrs, slots);
    },
  });
  return part as Component as Part;
}

/** For an idle moment: then the first use of these parts need not wait for their code. */
export async function loadFieldParts(): Promise<void> {
  for (const load of loaders.splice(0)) await load();
}
