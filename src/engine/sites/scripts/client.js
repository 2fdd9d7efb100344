/** How pages of applications ask the client for what a web page alone cannot do. */
const { app, agent, company, timestamp, noncestr, signature } = JSON.parse(
  document.querySelector("script[data-identity]").dataset.identity,
);

/** Waits for ever when the person thinks better of it. */
export const ask = (name, params) =>
  new Promise((resolve, reject) => window.mv.invoke(name, { ...params, success: resolve, fail: reject }));

// The client forgets both whenever a page loads or moves within itself, so they come right before what needs them.

/** Beyond what every page may do. */
export const beAllowed = (...names) =>
  ask("preVerifyJSAPI", {
    verifyAppId: String(app),
    verifyTimestamp: timestamp,
    verifyNonceStr: noncestr,
    verifySignature: signature,
    verifyJsApiList: names,
  });

/** People and chats are then those that the application knows. */
export const beKnown = () =>
  ask("agentConfig", { agentid: String(agent), corpid: company, timestamp, nonceStr: noncestr, signature });

/** Does with a button's values what it is for, and says so in the page where the client does not help. */
export function onClick(id, notice, work) {
  document.getElementById(id)?.addEventListener("click", async ({ currentTarget }) => {
    notice.textContent = "";
    try {
      await work(currentTarget.dataset);
    } catch {
      notice.textContent = "没有成功。请在客户端中打开此页面后重试。";
    }
  });
}
