/** Stands in addresses for the organisation's own server: the engine puts the real one in its place. */
export const SERVER_PLACEHOLDER = "server.invalid";
