import { computed, type Ref, ref, shallowRef } from "vue";
import { createQueue } from "../../../common/queue.ts";
import { toast } from "../../lib/appHelper.ts";
import { logFault } from "../../lib/log.ts";
import { t } from "../../lib/translator.ts";

/** Answers whether somebody was picked or taken out. If not, the person has been told why. */
type Work = () => Promise<boolean>;

export type Turns = ReturnType<typeof useTurns>;

/**
 * Picks take time: somebody has to be found, and permissions are asked. People do not wait for that. So each pick keeps
 * its turn, in the order of keys and clicks, and begins with the result of the one before. `keyword` is the text in the
 * search field.
 */
export function useTurns(keyword: Ref<string>) {
  const inTurn = createQueue(1);
  const running = ref(0);
  const picking = ref(0);
  let hasFailed = false;
  let latest: { row: string } | undefined;
  const unknown = shallowRef<readonly string[]>([]);

  /** For everything that changes the picks. */
  async function prepare(work: Work): Promise<boolean> {
    running.value++;
    try {
      return await inTurn(work);
    } catch (cause) {
      logFault("People to pick could not be worked out", cause);
      toast(t("加载失败，请重试"));
      return false;
    } finally {
      running.value--;
    }
  }

  /** For a pick by the person. `row`: the id of the row whose tick changes. */
  async function pick(work: Work, row = ""): Promise<void> {
    if (picking.value === 0) hasFailed = false;
    picking.value++;
    const own = { row };
    latest = own;
    if (!(await prepare(work))) hasFailed = true;
    picking.value--;
    if (latest === own) latest = undefined;
  }

  function addUnknown(word: string): void {
    unknown.value = [...unknown.value.filter((other) => other !== word), word];
  }

  return {
    prepare,
    pick,
    /** Something is being worked out. */
    isBusy: computed(() => running.value > 0),
    isPicking: computed(() => picking.value > 0),
    /** Whether the row that was chosen last is this one, and does not have its new tick yet. */
    isChanging: (row: string | undefined): boolean => latest !== undefined && latest.row === row,

    /**
     * Picks what the typed word has found or will find. The field is empty at once, so that the next letter begins the
     * next name.
     */
    pickTyped<Found>(found: Found | Promise<Found | undefined>, take: (found: Found) => Promise<boolean>): void {
      const word = keyword.value.trim();
      keyword.value = "";
      pick(async () => {
        const one = await Promise.resolve(found).catch((cause) => logFault("A search for a name has failed", cause));
        if (one) return take(one);
        addUnknown(word);
        return false;
      });
    },
    /** Typed words that have found nobody. */
    unknown,
    addUnknown,
    /** Puts such a word back into the field. */
    takeBack(word: string): void {
      unknown.value = unknown.value.filter((other) => other !== word);
      keyword.value = word;
    },
    forget(): void {
      unknown.value = [];
    },

    /** Resolves when all picks are done. False when one of them was not possible, which the person has to see first. */
    async areDone(): Promise<boolean> {
      if (picking.value === 0) hasFailed = false;
      return inTurn(async () => !hasFailed);
    },
  };
}
