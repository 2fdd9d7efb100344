/*
 * Holds two display settings in memory and passes two kinds of profile operation on to the native
 * side through requestInTime. Nothing here loads or saves the two settings: they start from fixed
 * defaults and change when a setter or another holder of the refs writes them. The operations keep
 * no state of their own and hand the answer back to the caller.
 */
import { defineStore } from "pinia";
import { type Ref, ref } from "vue";
import type { ArgsOf, ResultOf } from "../../../bridge/native.ts";
import type { GeneralSetting } from "../../../bridge/settings.ts";
import { Event } from "../../lib/event.ts";
import { requestInTime } from "../../lib/requestInTime.ts";

type MessageSetting = ArgsOf<"profile/OperationMessageSetting">;
type ImportantContacts = ArgsOf<"profile/OperationImportantContacts">;

export const useSetting = defineStore("Setting", () => {
  const fontSize = ref<GeneralSetting["fontSize"]>(0);
  const debugMode = ref(false);

  function operationMsgPushSetting(change: {
    opt: MessageSetting["operation"];
    changeKey?: "isShowTips" | "isShowSummary";
    changeValue?: boolean;
  }): Promise<ResultOf<"profile/OperationMessageSetting">> {
    const { opt, changeKey, changeValue = false } = change;
    // Without changeKey this is undefined, and spreading undefined adds nothing. With "isShowTips"
    // and no value the request carries isShowTips: false.
    const changed = changeKey && { [changeKey]: changeValue };
    return requestInTime("profile/OperationMessageSetting", { operation: opt, ...changed });
  }

  /** Every window reads the list from the host, which hears the answer too. */
  async function operationImportantContacts({
    opt,
    userIds,
  }: {
    opt: ImportantContacts["operation"];
    userIds?: ImportantContacts["userIds"];
  }): Promise<ResultOf<"profile/OperationImportantContacts">> {
    // An empty list counts as no list, so the userIds key is then left out of the request.
    const given = userIds?.length ? { userIds } : {};
    const result = await requestInTime("profile/OperationImportantContacts", { operation: opt, ...given });
    // Listeners hear only of a successful answer; the caller gets the result in both cases and
    // must check its code.
    if (result.code === 0) Event.$emit("Event:importantContactUserChanged", result.data.userIdList);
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
