import type { CallCommands } from "../../bridge/commands/calls.ts";
import type { ArgsOf } from "../../bridge/native.ts";
import { DeviceError } from "../../common/codes/call.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { areOperations } from "../../common/remoteOperations.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import type { Push } from "../events.ts";
import { controls, mediaOf, order } from "./media.ts";
import { memberList, ownRoom, tell } from "./records.ts";

type HelpCommand = "voip/sendRemoteAssistOperations" | "voip/sendRemoteAssistQuality";

/** Commands of the person who controls the other one's desktop. */
export const remoteHelp: Handlers<Pick<CallCommands, HelpCommand>> = {
  // Input may contain passwords: it is neither written to the organisation's file nor to a log.
  "voip/sendRemoteAssistOperations": ({ operations }, context) => {
    sessionOf(context, "remote");
    if (!areOperations(operations)) throw new Refusal(FAILED);
    order(context, { do: "operate", operations });
  },

  "voip/sendRemoteAssistQuality": ({ isLowQuality }, context) => {
    const { room, other } = sessionOf(context, "remote");
    const { organisation, me } = context;
    const wanted = { do: "quality", isLow: isLowQuality === true } as const;
    organisation.commit((change) =>
      change.announce("mediaMessage", { room: room.id, from: me, to: other, order: wanted }),
    );
  },
};

/** The room and the other person. Fails when `me` is on the other side, or when the other person is not there. */
function sessionOf(context: Context, side: "remote" | "beRemote") {
  const { organisation, me } = context;
  const { holder } = mediaOf(context);
  const room = ownRoom(organisation, me);
  const other = memberList(organisation, room.id).find(({ userId }) => userId !== me);
  if (holder !== side || other?.status !== Status.kEnterStatus) throw new Refusal(FAILED);
  return { room, other: other.userId };
}

/** Allows the desktop to be shown. That begins with `sendDesktop`, when the bar that ends the session is visible. */
export function offerDesktop(context: Context): void {
  sessionOf(context, "beRemote");
  mediaOf(context).desktop = "offered";
}

export async function sendDesktop(context: Context): Promise<void> {
  const current = mediaOf(context);
  if (current.desktop !== "offered") throw new Refusal(FAILED);
  const code = await order(context, { do: "screen", isOpen: true, drawMouse: false });
  current.isScreenOpen = code === 0;
  if (code === 0) return;
  current.desktop = code === DeviceError.kNoScreenGiven ? "declined" : "closed";
  tellLostDesktop(context);
  throw new Refusal(code);
}

/** Tells the other side that no picture will come. It ends the session then. */
export function tellLostDesktop(context: Context): void {
  const isDeclined = mediaOf(context).desktop === "declined";
  tellController(context, { eventName: "voip/assistFetchDataFailed", eventData: { isDeclined } });
}

/** Tells the other side that it can only look. */
export const tellRefusedInput = (context: Context) =>
  tellController(context, { eventName: "voip/assistOperationsRefused", eventData: {} });

function tellController(context: Context, push: Push): void {
  const { other } = sessionOf(context, "beRemote");
  context.organisation.commit((change) => tell(change, [other], push));
}

/**
 * Called by the host before it plays input on this desktop. Input that comes before the first picture was sent is
 * refused: nobody can aim at what they have not seen.
 */
export function checkOperations(
  { connectionId, operations, picture }: ArgsOf<"media/operations">,
  context: Context,
): void {
  const { room, other } = sessionOf(context, "beRemote");
  const { connections, isScreenSent } = mediaOf(context);
  const isFromController = connections.get(connectionId)?.userId === other && controls(room, other);
  if (!isFromController || !isScreenSent || !areOperations(operations, picture)) throw new Refusal(FAILED);
}
