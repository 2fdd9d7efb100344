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

  // The dialogs in which somebody asks for access to a file or a document.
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

/** What every page needs of the cloud drive and its documents. */
export const useCabora = defineStore("Cabora", () => {
  const state = reactive(startState());

  function SET_SHOULD_SHOW_CABORA_APP(isOpen: boolean): void {
    state.shouldShowCaboraApp = isOpen;
  }

  /** Texts of this page use these two names. They can also change with the state of another window. */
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

    /** The message is kept when the dialog closes, because its card still shows it while it fades. */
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

    /** Called when the organisation has switched the drive on or off. */
    hearState(isOpen: boolean): void {
      SET_SHOULD_SHOW_CABORA_APP(isOpen);
      if (isOpen) getCustomCaboraName();
    },
  };
});
