import { defineAsyncComponent } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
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
  multiCalling: {
    list: CallMember[];
    roomid: string;
    timestr: string;
    currUserInfo: Partial<UserRecord>;
    /** Only meetings have one. */
    host?: UserId | "";
  };
  /** These are there for as long as the window, and are hidden while nothing is presented. */
  documentShow: { window: CallWindow };
  screenShow: { window: CallWindow };
  screenMiniShow: { window: CallWindow };
}

/** Each is loaded when it first shows: a call begins with the view that it needs. */
export const CallingView = defineAsyncComponent(() => import("./VoipCalling.vue"));
export const MultiCalling = defineAsyncComponent(() => import("./MultiCalling.vue"));
export const ReinviteAll = defineAsyncComponent(() => import("./ReinviteAll.vue"));
export const DocumentShow = defineAsyncComponent(() => import("./documentShow/DocumentShow.vue"));
export const ScreenShow = defineAsyncComponent(() => import("./screenShow/ScreenShow.vue"));
export const ScreenMiniShow = defineAsyncComponent(() => import("./screenShow/ScreenMiniShow.vue"));
