import { defineAsyncComponent } from "vue";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import type { VoipRoomType } from "../../../common/codes/call.ts";
import type { CallMember } from "../../components/call/members.ts";
import type { CallWindow } from "./useCallWindow.ts";

/** The props of each view. */
export interface ViewProps {
  /** A call of two. The view exposes `clearAllCanvas`. */
  callingView: {
    /** The signed-in person comes first. */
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
    /** Only set in a meeting. */
    host?: UserId | "";
  };
  /** These views exist as long as the window, and are hidden without a presentation. */
  documentShow: { window: CallWindow };
  screenShow: { window: CallWindow };
  screenMiniShow: { window: CallWindow };
}

/** Views are loaded when they are first shown, so that a call starts with only one. */
export const CallingView = defineAsyncComponent(() => import("./VoipCalling.vue"));
export const MultiCalling = defineAsyncComponent(() => import("./MultiCalling.vue"));
export const ReinviteAll = defineAsyncComponent(() => import("./ReinviteAll.vue"));
export const DocumentShow = defineAsyncComponent(() => import("./documentShow/DocumentShow.vue"));
export const ScreenShow = defineAsyncComponent(() => import("./screenShow/ScreenShow.vue"));
export const ScreenMiniShow = defineAsyncComponent(() => import("./screenShow/ScreenMiniShow.vue"));
