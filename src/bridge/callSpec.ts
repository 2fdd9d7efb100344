/** Names members of a host object to call or read: one, several without arguments, or each with its arguments. */
export type CallSpec = string | string[] | Record<string, unknown>;

/** Stands for a page's function inside a request. Only its first call arrives. */
export interface CallbackObject {
  name: string;
  type: "IPC_FUNCTION_TYPE";
}
