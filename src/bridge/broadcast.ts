/** One-way, host to page: an event for whoever listens. As an answered request: a page asks the host to tell all. */
export const PUSH_CHANNEL = "ipc-channel-main-2-renderers";
/** One-way, page to host: a command for the engine. */
export const COMMAND_CHANNEL = "ipc-channel-renderer-2-main";
/** One-way, host to page: the answer to one command. */
export type CommandReply = `ipc-channel-main-2-renderer_${string}`;
