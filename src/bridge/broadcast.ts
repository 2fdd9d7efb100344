/**
 * As a message from the host to a page: an event for whoever listens. As a request of a page: the host sends the event
 * to all windows.
 */
export const PUSH_CHANNEL = "ipc-channel-main-2-renderers";
/** Message from a page to the host: a command for the engine. */
export const COMMAND_CHANNEL = "ipc-channel-renderer-2-main";
/** Message from the host to a page: the answer to one command. */
export type CommandReply = `ipc-channel-main-2-renderer_${string}`;
