/*
 * The largest numbers and sizes that the organisation accepts. Pages check them while somebody types or chooses, and
 * the engine checks again, because scripts of web pages and older clients call it too. Texts that tell a limit take it
 * from here, sizes in MB.
 */

export const MB = 1024 * 1024;

/** People in a call or meeting. Everybody there receives the pictures of all others. The README names it too. */
export const MOST_IN_CALL = 16;

export const LONGEST_MEETING_TOPIC = 20;
export const LONGEST_MEETING_REMARK = 200;
export const MOST_INVITED_TO_MEETING = 300;
export const MOST_MEETING_ATTACHMENTS = 5;
/** In bytes. */
export const LARGEST_MEETING_ATTACHMENT = 100 * MB;

export const LONGEST_GROUP_NAME = 50;
/** A member's name in one group. */
export const LONGEST_NICK_NAME = 25;
/** The reason that is sent with a request to add people to a group. */
export const LONGEST_INVITATION_REASON = 50;
export const MOST_ADMINISTRATORS = 3;

/** Members of a group. `large` applies where the organisation has switched large groups on. */
export const MOST_IN_GROUP = { inside: 2000, large: 5000, withOtherCompanies: 500, withConsumers: 200 };

/** In bytes, for people of other companies. */
export const LARGEST_OUTSIDE = { file: 100 * MB, video: 20 * MB };
/** The largest file that people may send, in bytes. `set` is the organisation's own limit, 0 if it has none. */
export const largestFile = (set = 0): number => (set > 0 ? set : 2 ** 31);

/** A picture that somebody adds to their stickers, in bytes. */
export const LARGEST_STICKER = MB;

/**
 * Pictures for people of other companies, in bytes. A larger one is sent as a file, but not passed on as a message: the
 * two were always counted differently.
 */
export const LARGEST_PICTURE_OUTSIDE = { sent: 6 * MB, forwarded: 6_000_000 };

/** The name that people give somebody for themselves, and their note. */
export const LONGEST_REMARK = 20;
export const LONGEST_NOTE = 150;
/** Each field of a profile. */
export const LONGEST_PROFILE_TEXT = 128;

export const PASSWORD_LENGTH = { least: 8, most: 16 };
/** So many wrong codes and names in a row lock a new device, for so many hours. */
export const DEVICE_LOCK = { wrongChecks: 3, hours: 24 };

const LONGEST_RECALL = 24 * 60;
const RECALL_OUTSIDE = 2;

/** For how many minutes people can take a message back. `set` is what the organisation has set for its own chats. */
export function minutesToRecall(set: unknown, isOutside: boolean): number {
  if (isOutside) return RECALL_OUTSIDE;
  const minutes = Number(set);
  return minutes >= 1 && minutes <= LONGEST_RECALL ? minutes : LONGEST_RECALL;
}
