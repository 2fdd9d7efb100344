import type { Protocol } from "devtools-protocol";
import type { DevTools } from "../devtools.ts";

interface Answer {
  responseCode: number;
  responseHeaders: Protocol.Fetch.HeaderEntry[];
  body: string;
}

/** The answer of a server, or the reason why there is none. */
export type Response = Pick<
  Protocol.Fetch.RequestPausedEvent,
  "responseStatusCode" | "responseHeaders" | "responseErrorReason"
>;

/** Headers that no longer apply, because the browser has already decompressed the content. */
const OF_PACKED = ["content-encoding", "content-length", "transfer-encoding"];

/**
 * Handles forms with files that a page sends into a new window. Only the browser can read these files, so the page's
 * own window has to send them. That window stays hidden, and its answer is shown in a view of ours.
 */
export function followFileForms(devtools: DevTools, isBarred: (url: string) => Promise<boolean>) {
  const answers = new Map<string, PromiseWithResolvers<Answer>>();
  const ignore = () => {}; // the request or the window has gone meanwhile

  async function read(requestId: string, { responseStatusCode = 0, responseHeaders = [] }: Response): Promise<Answer> {
    const leadsOn = responseStatusCode >= 300 && responseStatusCode < 400;
    const { body, base64Encoded } = leadsOn
      ? { body: "", base64Encoded: true }
      : await devtools.send("Fetch.getResponseBody", { requestId });
    return {
      responseCode: responseStatusCode,
      responseHeaders: responseHeaders.filter(({ name }) => !OF_PACKED.includes(name.toLowerCase())),
      body: base64Encoded ? body : Buffer.from(body).toString("base64"),
    };
  }

  return {
    async send(window: string, requestId: string, url: string, headers: Record<string, string>): Promise<void> {
      const answer = Promise.withResolvers<Answer>();
      answer.promise.catch(ignore);
      answers.set(window, answer);
      const entries = Object.entries(headers).map(([name, value]) => ({ name, value }));
      const how = { requestId, headers: entries, interceptResponse: true };
      try {
        if (await isBarred(url)) throw new Error("No page sends anything to this machine");
        await devtools.send("Fetch.continueRequest", how);
      } catch (error) {
        answer.reject(error);
        devtools.send("Target.closeTarget", { targetId: window }).catch(ignore);
      }
    },
    isSending: (window: string): boolean => answers.has(window),
    async hear(window: string, requestId: string, response: Response): Promise<void> {
      const answer = answers.get(window);
      if (response.responseErrorReason) answer?.reject(new Error(response.responseErrorReason));
      else await read(requestId, response).then(answer?.resolve, answer?.reject);
      devtools.send("Target.closeTarget", { targetId: window }).catch(ignore);
    },
    /** Answers a request with what the site has sent to the hidden window, however long the upload takes. */
    async answer(requestId: string, window: string): Promise<void> {
      const answer = answers.get(window);
      try {
        if (!answer) throw new Error("It has been shown");
        await devtools.send("Fetch.fulfillRequest", { requestId, ...(await answer.promise) });
      } catch {
        await devtools.send("Fetch.failRequest", { requestId, errorReason: "ConnectionFailed" }).catch(ignore);
      } finally {
        answers.delete(window);
      }
    },
  };
}
