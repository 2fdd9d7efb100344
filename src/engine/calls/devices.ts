/*
 * Carries out what a person does with the microphone, camera, speaker and stream of their own
 * call. Handlers turn the page's arguments into media orders, and a failed order ends the handler
 * with a refusal. What is open is kept in the call's media state, while what the other members see
 * is committed to the organisation.
 */
import type { CallCommands } from "../../bridge/commands/calls.ts";
import type { MediaOrder } from "../../bridge/media.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { getReady, mediaOf, order } from "./media.ts";
import { isVideo, ownRoom, roomWith } from "./records.ts";
import { sendDesktop } from "./remoteHelp.ts";
import { setTalking, setVideo, tellMembers } from "./rooms.ts";

type DeviceCommand =
  | "voip/mute"
  | "voip/openAudio"
  | "voip/openVideo"
  | "voip/pullVoipStream"
  | "voip/setSpeaker"
  | "voip/setSpeakerVolume"
  | "voip/videoSwitchLocalToBig";

export const devices: Handlers<Pick<CallCommands, DeviceCommand>> = {
  "voip/mute": async ({ mute }, context) => {
    // Unmuting counts as opening the microphone, so that "voip/openAudio" later finds something to
    // close. Muting leaves the flag as it is.
    if (!mute) mediaOf(context).isMicrophoneOpen = true;
    await carryOut(context, { do: "mute", isMuted: mute });
    if (mute) stopShowingAsTalking(context);
  },

  "voip/openAudio": async ({ isEnd }, context) => {
    // Windows close the microphone also after their call has ended, and before they have ever opened it.
    if (isEnd && !(roomWith(context.organisation, context.me) && mediaOf(context).isMicrophoneOpen)) return;
    mediaOf(context).isMicrophoneOpen = !isEnd;
    await carryOut(context, { do: "device", device: "microphone", isOpen: !isEnd });
    if (isEnd) stopShowingAsTalking(context);
  },

  "voip/openVideo": async ({ isEnd, isScreenShare }, context) => {
    const { organisation, me } = context;
    const current = mediaOf(context);
    // Read before the wait, because the other side can end the video while the camera is opening.
    const wasVideo = isVideo(ownRoom(organisation, me).type);
    // Spreading `false` adds no field, so the order has `isPause` only for a shared screen.
    const isPause = isScreenShare && { isPause: true as const };
    const tell = () => {
      current.isCameraOpen = !isEnd;
      // For a shared screen only the flag changes; the room's video state stays and nobody is
      // told.
      if (isScreenShare) return;
      organisation.commit((change) => {
        const room = ownRoom(change, me);
        setVideo(change, room, me, !isEnd);
        tellMembers(change, room.id, 3);
      });
    };
    // A camera that is still opening can only be closed afterwards. The others should not wait for that.
    if (isEnd) tell();
    await carryOut(context, { do: "device", device: "camera", isOpen: !isEnd, ...isPause });
    if (isEnd) return;
    // If the call had video before the wait and has none now, the camera that has just opened is
    // closed again and not announced. In a call that began without video `wasVideo` is false, so
    // opening the camera is told as usual.
    const hasOtherClosed = wasVideo && !isVideo(ownRoom(organisation, me).type);
    if (!hasOtherClosed || isScreenShare) return tell();
    current.isCameraOpen = false;
    return carryOut(context, { do: "device", device: "camera", isOpen: false });
  },

  "voip/pullVoipStream": async (_, context) => {
    getReady(context);
    if (mediaOf(context).holder === "beRemote") await sendDesktop(context);
  },

  "voip/setSpeaker": ({ speakerOn }, context) => carryOut(context, { do: "speaker", volume: speakerOn ? 100 : 0 }),
  "voip/setSpeakerVolume": ({ volume }, context) => carryOut(context, { do: "speaker", volume }),

  // There is nothing to switch: the page gets all pictures in full size and decides which one it draws large.
  "voip/videoSwitchLocalToBig": (_, { organisation, me }) => void ownRoom(organisation, me),
};

/**
 * The media state is remembered before the wait and compared as an object afterwards. A refusal
 * here also keeps the calling handler from its remaining steps, such as telling the members.
 */
export async function carryOut(context: Context, wanted: MediaOrder): Promise<void> {
  const current = mediaOf(context);
  const code = await order(context, wanted);
  if (code !== 0) throw new Refusal(code);
  if (mediaOf(context) !== current) throw new Refusal(FAILED); // it was meant for a call that is over
}

/**
 * Does nothing if the person has signed out or the call's media has gone during the wait before
 * it.
 */
function stopShowingAsTalking({ organisation, session }: Context): void {
  const { userId, callMedia } = session;
  if (userId && callMedia) organisation.commit((change) => setTalking(change, callMedia.room, userId, false));
}
