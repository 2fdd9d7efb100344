// Sets the proxy. Only an extension can change it in a running browser, so the host calls it by the debugging pipe.
