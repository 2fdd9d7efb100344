/*
 * Returns setters that each write one flag into the message state they are given. They check
 * nothing and trigger nothing else, so whatever depends on a flag has to watch the state.
 */
import type { MessageState } from "./state.ts";

/** Whether somebody uses the window, and which conversations count as unread. */
export function attentionMutations(state: MessageState) {
  return {
    SET_APP_STATUS(isActive: boolean): void {
      state.appstatus = isActive;
    },
    SET_WIN_FOCUSED(isFocused: boolean): void {
      state.winIsFocused = isFocused;
    },
    SET_AWAY(isAway: boolean): void {
      state.isAway = isAway;
    },
    SET_FIRST_LOGIN_ACCOUNT(isFirst: boolean): void {
      state.firstLoginAccount = isFirst;
    },
    SET_SAAS_SERVICE_SUCESS(isAuthorized: boolean): void {
      state.saasServiceSucess = isAuthorized;
    },
  };
}
