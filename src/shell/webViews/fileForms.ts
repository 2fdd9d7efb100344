import type { DevTools, HeaderEntry } from "../devtools.ts";
import { leadsHere } from "./localNames.ts";

interface Answer {
  responseCode: number;
  responseHeaders: HeaderEntry[];
  body: string;
}

/** What the browser tells of a request that has been answered, or will not be. */
export interface Response {
  responseStatusCode?: number;
  responseHeaders?: HeaderEntry[];
  responseErrorReason?: string;
}

/** Of what has been unpacked already. */
const OF_PACKED = ["content-encoding", "content-length", "transfer-encoding"];

/**
 * Forms with files that pages post into new windows. Only the browser can read those files, so the window that the page
 * has opened sends them. Nobody sees it: what the site answers shows in a view of ours.
 */
export function followFileForms(devtools: DevTools) {
  const answers = new Map<string, PromiseWithResolvers<Answer>>();
  const ignore = () => {}; // it was given up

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
        if (await leadsHere(url)) throw new Error("No page sends anything to this machine");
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
    /** Gives a request what the site has answered, however long the files take. */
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
