declare const brand: unique symbol;

/** A text that is an id of one kind: the compiler refuses to mix two kinds. */
export type Id<Kind extends string> = string & { readonly [brand]: Kind };

/** Ids have 64 bits, which do not fit into a number, so they are always texts. */
export type UserId = Id<"user">;
export type ConversationId = Id<"conversation">;
export type MessageId = Id<"message">;

/** Counted up by the shell, and never used twice in one run. 0 stands for no window. */
export type WindowId = number;
