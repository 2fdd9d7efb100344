declare const brand: unique symbol;

/** A text that is an id of one kind only: the compiler refuses to mix two kinds. */
export type Id<Kind extends string> = string & { readonly [brand]: Kind };

/** A 64-bit id does not fit into a number: it stays text everywhere. */
export type UserId = Id<"user">;
export type ConversationId = Id<"conversation">;
export type MessageId = Id<"message">;

/** Counted up by the shell and never used again in one run. 0 is no window. */
export type WindowId = number;
