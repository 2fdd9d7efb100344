import { type Component, defineAsyncComponent, defineComponent, h } from "vue";
import { leadToField } from "./typingAhead.ts";

const loaders: (() => Promise<unknown>)[] = [];

/**
 * A part whose code is loaded when it is first shown, and in which people type at once, such as a picker. What they type
 * until then is kept for it.
 */
export function defineFieldPart<Part extends Component>(
  load: () => Promise<{ default: Part }>,
  takesKeys = () => true,
): Part {
  let isLoaded = false;
  const loadOnce = async () => {
    await load();
    isLoaded = true;
    return true;
  };
  loaders.push(loadOnce);
  const Loaded: Component = defineAsyncComponent(load);
  const part = defineComponent({
    inheritAttrs: false,
    setup(_, { attrs, slots }) {
      if (!isLoaded && takesKeys()) leadToField(loadOnce);
      return () => h(Loaded, attrs, slots);
    },
  });
  return part as Component as Part;
}

/** For an idle moment: then the first use of these parts need not wait for their code. */
export async function loadFieldParts(): Promise<void> {
  for (const load of loaders.splice(0)) await load();
}
