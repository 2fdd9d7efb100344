/** Calls of application pages to the client, for functions that browsers do not have. */
const { app, agent, company, timestamp, noncestr, signature } = JSON.parse(
  document.querySelector("script[data-identity]").dataset.identity,
);

/** Never resolves if the person cancels. */
export const ask = (name, params) =>
  new Promise((resolve, reject) => window.mv.invoke(name, { ...params, success: resolve, fail: reject }));

// The client forgets both permissions when the page loads or changes its address, so they are requested right before
// they are needed.

/** Requests functions that are not open to every page. */
export const beAllowed = (...names) =>
  ask("preVerifyJSAPI", {
    verifyAppId: String(app),
    verifyTimestamp: timestamp,
    verifyNonceStr: noncestr,
    verifySignature: signature,
    verifyJsApiList: names,
  });

/** Identifies the application, so that the client uses its ids of people and chats. */
export const beKnown = () =>
  ask("agentConfig", { agentid: String(agent), corpid: company, timestamp, nonceStr: noncestr, signature });

/** Calls `work` with the values of a clicked button. If the client does not help, the page says so. */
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
