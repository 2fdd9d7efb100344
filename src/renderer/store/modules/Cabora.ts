import { defineStore } from "pinia";
import { ref } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { isWin32 } from "../../lib/platform.ts";

interface DriveNames {
  caboraName?: string;
  notaroName?: string;
}

/** The cloud drive and its documents, as far as every page shows them. */
export const useCabora = defineStore("Cabora", () => {
  const shouldShowCaboraApp = ref(false);
  const caboraName = ref("Cabora");
  const notaroName = ref("Notaro");

  /** The drive has a program of its own, on Windows only. */
  function SET_SHOULD_SHOW_CABORA_APP(isOpen: boolean): void {
    shouldShowCaboraApp.value = isOpen && isWin32();
  }

  /** Texts of this page name the two so from now on. */
  function SET_CUSTOM_NAME(names: DriveNames): void {
    globalThis._caboraName = names.caboraName;
    globalThis._notaroName = names.notaroName;
    caboraName.value = names.caboraName || "Cabora";
    notaroName.value = names.notaroName || "Notaro";
  }

  function RESET_CABORA_STATE(): void {
    shouldShowCaboraApp.value = false;
    SET_CUSTOM_NAME({});
  }

  async function getCaboraStatus(): Promise<boolean | undefined> {
    const { code, data } = await request("cabora/getCaboraStatus", {});
    if (code !== 0) return undefined;
    SET_SHOULD_SHOW_CABORA_APP(data.isOpen);
    return data.isOpen;
  }

  async function getCustomCaboraName(): Promise<void> {
    const result = await request("cabora/getCustomName", {});
    if (result.code === 0) SET_CUSTOM_NAME(result);
  }

  return {
    shouldShowCaboraApp,
    caboraName,
    notaroName,
    SET_SHOULD_SHOW_CABORA_APP,
    setCaboraStatus: SET_SHOULD_SHOW_CABORA_APP,
    SET_CUSTOM_NAME,
    RESET_CABORA_STATE,
    getCaboraStatus,
    getCustomCaboraName,
  };
});
