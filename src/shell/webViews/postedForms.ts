import type { Protocol } from "devtools-protocol";
import type { PostedForm } from "../../bridge/webView.ts";

/** The form that a page sends with this request. */
export function postedForm({
  method,
  headers,
  postDataEntries = [],
}: Protocol.Network.Request): PostedForm | undefined {
  if (method !== "POST") return undefined;
  const body = Buffer.concat(postDataEntries.map(({ bytes = "" }) => Buffer.from(bytes, "base64")));
  const contentType = headers["Content-Type"] ?? "application/x-www-form-urlencoded";
  return { body: body.toString("base64"), contentType, origin: headers.Origin };
}

/** Whether the form contains files. The browser does not tell their content. */
export const hasFiles = ({ postDataEntries = [] }: Protocol.Network.Request) =>
  postDataEntries.some(({ bytes }) => bytes === undefined);
