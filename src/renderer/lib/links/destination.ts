import { ConversationType, UserType } from "../../../common/qzdefines.ts";
import { isDriveLink } from "../../../common/serverHost.ts";
import { isValidHttpUrl } from "../../../common/urlHelper.ts";
import { meetingCodeIn } from "./meetings.ts";

/** "client" is a browser window of the client. A link to a meeting is first offered to the card that shows it. */
export type Destination = "drive" | "meeting" | "client" | "outside";

/** Where a link of a message opens. Applications stay inside the client unless their link says otherwise. */
export function destinationOf(url: string, conversationKind: string | undefined, senderKind: number): Destination {
  if (!isValidHttpUrl(url)) return "outside";
  if (isDriveLink(url)) return "drive";
  if (meetingCodeIn(url)) return "meeting";
  const isFromApplication =
    conversationKind === ConversationType.App ||
    (conversationKind === ConversationType.Group && senderKind >= UserType.kApp);
  return isFromApplication && new URL(url).searchParams.get("target") !== "out" ? "client" : "outside";
}
