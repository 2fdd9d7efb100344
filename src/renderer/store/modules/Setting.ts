import { defineStore } from "pinia";
import { type Ref, ref } from "vue";
import type { ArgsOf, ResultOf } from "../../../bridge/native.ts";
import { ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import type { GeneralSetting } from "../../../bridge/settings.ts";
import { Event } from "../../lib/event.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { setItem } from "../../lib/userSetting.ts";

type MessageSetting = ArgsOf<"profile/OperationMessageSetting">;
type ImportantContacts = ArgsOf<"profile/OperationImportantContacts">;

export const useSetting = defineStore("Setting", () => {
  const fontSize = ref<GeneralSetting["fontSize"]>(0);
  const debugMode = ref(false);

  async function operationMsgPushSetting(change: {
    opt: MessageSetting["operation"];
    changeKey?: "isShowTips" | "isShowSummary";
    changeValue?: boolean;
  }): Promise<ResultOf<"profile/OperationMessageSetting">> {
    const { opt, changeKey, changeValue = false } = change;
    const result = await requestInTime("profile/OperationMessageSetting", {
      operation: opt,
      ...(changeKey && { [changeKey]: changeValue }),
    });
    if (result.code !== 0) return result;
    if (opt === "get") {
      const { isShowTips, isShowSummary, containExternalImportantContact } = result.data;
      await setItem("isShowTips", isShowTips ?? false);
      await setItem("isShowMsgSummary", isShowSummary ?? false);
      await setItem("containExternalImportantContact", containExternalImportantContact ?? false);
    } else {
      await setItem(opt === "modifyShowMessage" ? "isShowMsgSummary" : "isShowTips", changeValue);
    }
    return result;
  }

  /** The list goes to the host, from which every window reads it. */
  async function operationImportantContacts({
    opt,
    userIds,
  }: {
    opt: ImportantContacts["operation"];
    userIds?: ImportantContacts["userIds"];
  }): Promise<ResultOf<"profile/OperationImportantContacts">> {
    const given = userIds?.length ? { userIds } : {};
    const result = await requestInTime("profile/OperationImportantContacts", { operation: opt, ...given });
    if (result.code === 0) {
      const { userIdList } = result.data;
      await Promise.all([
        setItem("importantContactUserIds", [], true),
        ipcSetGlobalAttr("importantUserIds", userIdList),
      ]);
      Event.$emit("Event:importantContactUserChanged", userIdList);
    }
    return result;
  }

  return {
    fontSize,
    debugMode,
    SET_FONTSIZE: setterOf(fontSize),
    SET_DEBUGMODE: setterOf(debugMode),
    operationMsgPushSetting,
    operationImportantContacts,
  };
});

function setterOf<Value>(field: Ref<Value>) {
  return (value: Value): void => {
    field.value = value;
  };
}
