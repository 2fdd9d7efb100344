import type { Component } from "vue";
import type { UserRecord } from "../../../bridge/people.ts";
import type { VoipRoomType } from "../../../common/codes/call.ts";
import type { CallMember } from "../../components/call/members.ts";
import type { CallWindow } from "./useCallWindow.ts";

/** What each view of the call window gets. */
export interface ViewProps {
  /** Two people. Exposes `clearAllCanvas`. */
  callingView: {
    /** Whoever is signed in comes first. */
    list: CallMember[];
    roomStatus: boolean;
    meetingtype: VoipRoomType | 0;
    timestr: string;
    roomid: string;
    currUserInfo: Partial<UserRecord>;
  };
  multiCalling: { list: CallMember[]; roomid: string; timestr: string; currUserInfo: Partial<UserRecord> };
  /** Emits "reinviteAll" and "reinviteClose". */
  voipReinviteAll: Record<string, never>;
  /** These are there for as long as the window, and are hidden while nothing is presented. */
  documentShow: { window: CallWindow };
  screenShow: { window: CallWindow };
  screenMiniShow: { window: CallWindow };
}

type Views = { [Name in keyof ViewProps]?: () => Promise<{ default: Component }> };

/** A view has its place in the window by its line here. */
export const views: Views = {
  callingView: () => import("./VoipCalling.vue"),
  multiCalling: () => import("./MultiCalling.vue"),
  voipReinviteAll: () => import("./ReinviteAll.vue"),
  documentShow: () => import("./documentShow/DocumentShow.vue"),
  screenShow: () => import("./screenShow/ScreenShow.vue"),
  screenMiniShow: () => import("./screenShow/ScreenMiniShow.vue"),
};
