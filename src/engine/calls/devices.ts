import type { CallCommands } from "../../bridge/commands/calls.ts";
import type { UserId } from "../../bridge/ids.ts";
import { VoipRoomType } from "../../common/codes/call.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import type { Handlers } from "../context.ts";
import type { Change } from "../data/organisation.ts";
import { memberList, ownRoom, tell, tellMembers } from "./rooms.ts";

type DeviceCommand =
  | "voip/mute"
  | "voip/openAudio"
  | "voip/openVideo"
  | "voip/pullVoipStream"
  | "voip/setSpeaker"
  | "voip/setSpeakerVolume"
  | "voip/videoSwitchLocalToBig";

export const devices: Handlers<Pick<CallCommands, DeviceCommand>> = {
  "voip/mute": () => {},
  "voip/openAudio": () => {},

  "voip/openVideo": ({ isEnd, isScreenShare }, { organisation, me }) => {
    if (!isScreenShare) organisation.commit((change) => showVideo(change, me, !isEnd));
  },

  "voip/pullVoipStream": () => {},
  "voip/setSpeaker": () => {},
  "voip/setSpeakerVolume": () => {},
  "voip/videoSwitchLocalToBig": () => {},
};

/** Two people see each other, or talk without pictures: one camera closes the other. */
export function showVideo(change: Change, me: UserId, isOn: boolean): void {
  const room = ownRoom(change, me);
  const { kSingleVideoType, kSingleVoiceType } = VoipRoomType;
  change.run`UPDATE call_members SET has_video = ${Number(isOn)} WHERE room = ${room.id} AND person = ${me}`;
  const members = memberList(change, room.id);
  if (room.type === kSingleVideoType && !isOn) {
    change.run`UPDATE call_rooms SET type = ${kSingleVoiceType} WHERE id = ${room.id}`;
    change.run`UPDATE call_members SET has_video = 0 WHERE room = ${room.id}`;
    const other = members.find(({ userId, status }) => userId !== me && status === Status.kEnterStatus);
    if (other) tell(change, [other.userId], { eventName: "voip/transferToAudio", eventData: { isCameraOn: false } });
  } else if (room.type === kSingleVoiceType && members.every(({ video }) => video)) {
    change.run`UPDATE call_rooms SET type = ${kSingleVideoType} WHERE id = ${room.id}`;
  }
  tellMembers(change, room.id, 3);
}
