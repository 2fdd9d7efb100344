import { defineStore } from "pinia";
import { reactive, toRefs, watch } from "vue";
import type { CaboraApplyInfo } from "../../../bridge/drive.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { caboraIpc } from "../../lib/drive/caboraIpc.ts";

type Message = Partial<PageMessage>;

const startState = () => ({
  shouldShowCaboraApp: false,
  caboraName: "Cabora",
  notaroName: "Notaro",

  // Asking for the right to a file or a document.
  docPermissionApplyInWindowMsg: { isOpen: false, message: {} as Message },
  isPermissionApplyEntryDialog: false,
  isPermissionApplyingDialog: false,
  permissionApplyEntryDialogMsg: {} as Message,
  applyInfo: {} as Partial<CaboraApplyInfo>,
});

interface Asking {
  isShow: boolean;
  applyInfo?: Partial<CaboraApplyInfo>;
}

/** The cloud drive and its documents, as far as every page shows them. */
export const useCabora = defineStore("Cabora", () => {
  const state = reactive(startState());

  function SET_SHOULD_SHOW_CABORA_APP(isOpen: boolean): void {
    state.shouldShowCaboraApp = isOpen;
  }

  /** Texts of this page name the two so from now on. They also come with the state of another window. */
  function nameInTexts(): void {
    globalThis._caboraName = state.caboraName;
    globalThis._notaroName = state.notaroName;
  }
  watch(() => [state.caboraName, state.notaroName], nameInTexts, { immediate: true, flush: "sync" });

  function SET_CUSTOM_NAME({ caboraName, notaroName }: { caboraName?: string; notaroName?: string }): void {
    state.caboraName = caboraName || "Cabora";
    state.notaroName = notaroName || "Notaro";
  }

  async function getCustomCaboraName(): Promise<void> {
    const result = await caboraIpc.getCustomName();
    if (result.code === 0) SET_CUSTOM_NAME(result);
  }

  return {
    ...toRefs(state),
    SET_SHOULD_SHOW_CABORA_APP,
    SET_CUSTOM_NAME,

    RESET_CABORA_STATE(): void {
      Object.assign(state, startState());
      SET_CUSTOM_NAME({});
    },

    /** The message stays while its card fades. */
    OPEN_DOCPERMISSIONAPPLY_INWINDOW({ isOpen, message = {} }: { isOpen: boolean; message?: Message }): void {
      state.docPermissionApplyInWindowMsg.isOpen = isOpen;
      if (isOpen) state.docPermissionApplyInWindowMsg.message = message;
    },
    SET_IS_PERMISSIONAPPLYENTRY_DIALOG({
      isShow,
      applyMsg = {},
      applyInfo = {},
    }: Asking & { applyMsg?: Message }): void {
      state.isPermissionApplyEntryDialog = isShow;
      state.permissionApplyEntryDialogMsg = applyMsg;
      state.applyInfo = applyInfo;
    },
    SET_IS_PERMISSIONAPPLYING_DIALOG({ isShow, applyInfo = {} }: Asking): void {
      state.isPermissionApplyingDialog = isShow;
      state.applyInfo = applyInfo;
    },

    updateCaboraState: (): void => void request("cabora/syncCorpApp", {}),

    async getCaboraStatus(): Promise<boolean | undefined> {
      const { code, data } = await request("cabora/getCaboraStatus", {});
      if (code !== 0) return undefined;
      SET_SHOULD_SHOW_CABORA_APP(data.isOpen);
      return data.isOpen;
    },

    getCustomCaboraName,

    /** The organisation has switched the drive on or off. */
    hearState(isOpen: boolean): void {
      SET_SHOULD_SHOW_CABORA_APP(isOpen);
      if (isOpen) getCustomCaboraName();
    },
  };
});
