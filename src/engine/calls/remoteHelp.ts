import type { CallCommands } from "../../bridge/commands/calls.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { RemoteOperation } from "../../bridge/media.ts";
import { VoipRoomMemberStatus as Status } from "../../common/codes/meeting.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { controls, mediaOf, order } from "./media.ts";
import { memberList, ownRoom, tell } from "./rooms.ts";

type HelpCommand = "voip/sendRemoteAssistOperations" | "voip/sendRemoteAssistQuality";

/** What somebody does in half a second of the wildest scrolling. */
const MOST_AT_ONCE = 2000;
const FARTHEST = 65_535;
const HIGHEST_KEY = 255;

/** Only who controls may send these, and only while both are there. */
export const remoteHelp: Handlers<Pick<CallCommands, HelpCommand>> = {
  // On its way input touches neither the organisation's file nor a log: people type passwords.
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

/** Refused to the other side, and while one of the two is missing. */
function sessionOf(context: Context, side: "remote" | "beRemote") {
  const { organisation, me } = context;
  const { holder } = mediaOf(context);
  const room = ownRoom(organisation, me);
  const other = memberList(organisation, room.id).find(({ userId }) => userId !== me);
  if (holder !== side || other?.status !== Status.kEnterStatus) throw new Refusal(FAILED);
  return { room, other: other.userId };
}

/** The desktop is shown once its bar stands there: until then it is only known that it may be. */
export function offerDesktop(context: Context): void {
  sessionOf(context, "beRemote");
  mediaOf(context).isDesktopOffered = true;
}

export async function sendDesktop(context: Context): Promise<void> {
  const current = mediaOf(context);
  if (!current.isDesktopOffered) throw new Refusal(FAILED);
  const code = await order(context, { do: "screen", isOpen: true, drawMouse: false });
  current.isScreenOpen = code === 0;
  if (code === 0) return;
  tellLostDesktop(context);
  throw new Refusal(code);
}

/** The other side ends the session: it has to say why first. */
export function tellLostDesktop(context: Context): void {
  const { other } = sessionOf(context, "beRemote");
  context.organisation.commit((change) =>
    tell(change, [other], { eventName: "voip/assistFetchDataFailed", eventData: {} }),
  );
}

/** The host plays them when this lets them pass. Nobody can aim at a desktop that they have not seen yet. */
export function checkOperations(context: Context, from: UserId | undefined, operations: unknown): void {
  const { room, other } = sessionOf(context, "beRemote");
  const isFromController = from === other && controls(room, other);
  if (!isFromController || !mediaOf(context).isScreenSent || !areOperations(operations)) throw new Refusal(FAILED);
}

function areOperations(given: unknown): given is RemoteOperation[] {
  return Array.isArray(given) && given.length <= MOST_AT_ONCE && given.every(isOperation);
}

function isOperation(given: Partial<Record<string, unknown>> | null): boolean {
  if (given?.opType === 1) return isWithin(given.keyOp, 1) && isWithin(given.keyCode, HIGHEST_KEY);
  const isWheelSound = given?.wheelData === undefined || Number.isFinite(given.wheelData);
  return (
    given?.opType === 0 &&
    isWithin(given.mouseOp, 7) &&
    isWithin(given.xPos, FARTHEST) &&
    isWithin(given.yPos, FARTHEST) &&
    isWheelSound
  );
}

const isWithin = (given: unknown, most: number) =>
  Number.isInteger(given) && Number(given) >= 0 && Number(given) <= most;
