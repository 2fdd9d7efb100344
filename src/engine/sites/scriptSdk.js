/**
 * The script by which the organisation's web pages call the client that shows them. In other browsers every call fails.
 */
(() => {
  const bridge = window.MivoraJSBridge;
  const statusOf = (answer) =>
    String(answer.err_msg ?? answer.errMsg ?? "")
      .split(":")
      .pop();

  /** Each call takes the parameters for the client, and callbacks for its possible results. */
  function invoke(name, { success, fail, cancel, complete, ...params } = {}) {
    const ended = (answer) => {
      const status = statusOf(answer);
      const handler = status === "ok" ? success : ["cancel", "cancle"].includes(status) ? cancel : fail;
      handler?.(answer);
      complete?.(answer);
    };
    if (bridge) bridge.invoke(name, params, ended);
    else setTimeout(ended, 0, { errMsg: `${name}:fail` });
  }

  const isReady = Promise.withResolvers();

  window.mv = {
    invoke,
    on: (name, heard) => bridge?.on(name, heard),
    /** The application's signature gives the page access to more functions. */
    config: ({ appId, timestamp, nonceStr, signature, jsApiList }) =>
      invoke("preVerifyJSAPI", {
        verifyAppId: appId,
        verifyTimestamp: timestamp,
        verifyNonceStr: nonceStr,
        verifySignature: signature,
        verifyJsApiList: jsApiList,
        success: isReady.resolve,
        fail: isReady.reject,
      }),
    ready: (call) => void isReady.promise.then(call, () => {}),
    error: (call) => void isReady.promise.catch(call),
  };
})();
