/** Names members of a host object to call or read: one, several without arguments, or each with its arguments. */
export type CallSpec = string | string[] | Record<string, unknown>;

export type CallbackName = `ipc_callback_${string}`;

/** Functions cannot cross to the host: this takes their place, and is good for one call. */
export interface CallbackObject {
  name: CallbackName;
  type: "IPC_FUNCTION_TYPE";
}
