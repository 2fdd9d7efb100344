import { type InjectionKey, inject, provide, shallowReactive } from "vue";

/** Dialogs that have to be answered before anything else can be used, the uppermost last. */
const modalDialogs = shallowReactive<HTMLDialogElement[]>([]);

export const topDialog = (): HTMLDialogElement | undefined => modalDialogs.at(-1);

export function openModal(dialog: HTMLDialogElement): void {
  dialog.showModal();
  modalDialogs.push(dialog);
}

/** Gives the focus back to whoever had it. */
export function closeModal(dialog: HTMLDialogElement): void {
  const at = modalDialogs.indexOf(dialog);
  if (at >= 0) modalDialogs.splice(at, 1);
  dialog.close();
}

const IN_SIGHT: InjectionKey<() => boolean> = Symbol("in sight");

/**
 * Said by what keeps a page while another shows in its place. A hidden page takes its dialogs along: one that stayed
 * modal would let nobody use the other page.
 */
export function provideSight(isShown: () => boolean): void {
  const isAroundShown = useSight();
  provide(IN_SIGHT, () => isAroundShown() && isShown());
}

/** Whether the page can be seen in which the component stands. */
export const useSight = (): (() => boolean) => inject(IN_SIGHT, () => () => true, true);
