// What has to be done here the host says by the debugging pipe: only an extension may change the proxy of a browser that runs.
