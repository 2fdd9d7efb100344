import { onScopeDispose, ref } from "vue";
import type { CaptureSource } from "../../../bridge/captureSources.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import { t } from "../../lib/translator.ts";

/** How many pictures are requested at the same time. With more, the first ones would come later. */
const DRAWN_TOGETHER = 4;

/** Screens and windows that can be shown. The names come first, the pictures follow. */
export function useSources() {
  const sources = ref<CaptureSource[]>([]);
  const state = ref<"reading" | "failed" | "read">("reading");
  let isGone = false;
  let latest = 0;
  onScopeDispose(() => {
    isGone = true;
  });

  async function read(): Promise<void> {
    const reading = ++latest;
    const isOutdated = () => isGone || reading !== latest;
    state.value = "reading";
    try {
      const found = await ipcInvoke("get_capture_sources");
      if (isOutdated()) return;
      sources.value = found.map((source) => ({ ...source, name: nameOf(source) }));
      state.value = "read";
    } catch {
      if (!isOutdated()) state.value = "failed";
      return;
    }
    const waiting = [...sources.value];
    const draw = async () => {
      for (let source = waiting.shift(); source && !isOutdated(); source = waiting.shift())
        source.imgUrl = await ipcInvoke("draw_capture_source", source.id).catch(() => "");
    };
    await Promise.all(Array.from({ length: DRAWN_TOGETHER }, draw));
  }

  return { sources, state, read };
}

const nameOf = ({ type, name }: CaptureSource) => (type === "screen" ? name.replace("Screen", t("屏幕")) : name);
