/*
 * How much or how many the organisation takes. Pages let nobody go beyond, and the engine refuses it: scripts of web
 * pages and other versions of the client ask it too.
 */

/** In a call or a meeting, because everybody there sees and hears all others. */
export const MOST_IN_CALL = 16;

export const LONGEST_MEETING_TOPIC = 20;
export const LONGEST_MEETING_REMARK = 200;
export const MOST_INVITED_TO_MEETING = 300;
export const MOST_MEETING_ATTACHMENTS = 5;
/** In bytes. */
export const LARGEST_MEETING_ATTACHMENT = 100 * 1024 * 1024;

export const LONGEST_GROUP_NAME = 50;
/** What somebody is called in one group. */
export const LONGEST_NICK_NAME = 25;
/** Why somebody wants to bring others into a group. */
export const LONGEST_INVITATION_REASON = 50;
export const MOST_ADMINISTRATORS = 3;

/** Members of a group. `large`: where the organisation has switched that on. */
export const MOST_IN_GROUP = { inside: 2000, large: 5000, withOtherCompanies: 500, withConsumers: 200 };

/** Minutes after which nobody can take a message back, whatever the organisation has set. */
export const LONGEST_RECALL = 24 * 60;
