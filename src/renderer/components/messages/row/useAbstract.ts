import { type Ref, ref, watch } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { getMessageAbstract } from "../../../lib/conversation/abstracts.ts";
import { currentViewer } from "../../../store/viewer.ts";

/** The content of a message in one line, without its sender. Empty until names in it are known. */
export function useAbstract(message: () => PageMessage): Ref<string> {
  const text = ref("");
  watch(
    message,
    async (asked) => {
      const abstract = await getMessageAbstract(asked, currentViewer(), { isSearchHit: true });
      if (asked === message()) text.value = abstract.text ?? "";
    },
    { immediate: true },
  );
  return text;
}
