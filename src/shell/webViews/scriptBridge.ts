/** One-way messages between a document and the page of ours that holds its view. */
interface Road {
  send(message: object): void;
  hear(listener: (message: Answer) => void): void;
}

interface Answer {
  cmdName: "invokeEnd" | "onEnd";
  invokeSeq?: number;
  invokeResult?: unknown;
  onSeq?: number;
  onResult?: unknown;
}

type Callback = (result: unknown) => void;

/**
 * What web apps find as `MivoraJSBridge`. It runs in every document before the site's own scripts, as text: it may use
 * nothing from outside itself.
 */
export function installScriptBridge({ send, hear }: Road): void {
  const invokes = new Map<number, Callback>();
  const listeners = new Map<number, Callback>();
  let invokeSeq = 0;
  let onSeq = 0;

  /** Functions cannot cross, and an app may have meant one for nothing. */
  const sendPlain = (message: object) =>
    send(Object.fromEntries(Object.entries(message).filter(([, value]) => typeof value !== "function")));

  hear((answer) => {
    if (answer.cmdName === "invokeEnd") {
      const callback = invokes.get(answer.invokeSeq ?? 0);
      invokes.delete(answer.invokeSeq ?? 0);
      callback?.(answer.invokeResult);
    } else if (answer.cmdName === "onEnd") {
      listeners.get(answer.onSeq ?? 0)?.(answer.onResult);
    }
  });

  const bridge = {
    invoke(jsApiName: string, params?: unknown, callback?: Callback): void {
      invokeSeq += 1;
      if (callback) invokes.set(invokeSeq, callback);
      sendPlain({ cmdName: "invoke", jsApiName, params, invokeSeq });
    },
    on(jsApiName: string, callback?: Callback): void {
      onSeq += 1;
      if (callback) listeners.set(onSeq, callback);
      sendPlain({ cmdName: "on", jsApiName, onSeq });
    },
    /** Apps call it, and expect nothing. */
    call(): void {},
  };
  Object.defineProperty(globalThis, "MivoraJSBridge", { value: bridge, writable: true, configurable: true });

  // In the bubbling phase: a page that has a menu of its own has shown it by then.
  document.addEventListener("contextmenu", (event) => {
    const { target } = event;
    const selection = getSelection();
    if (event.defaultPrevented || !(target instanceof Element) || !selection) return;
    const copy = { label: "复制", role: "copy" };
    if (target.closest(":read-write")) {
      const enabled = selection.toString() !== "";
      const menuItems = [
        { label: "剪切", role: "cut", enabled },
        { ...copy, enabled },
        { label: "粘贴", role: "paste" },
      ];
      sendPlain({ cmdName: "contextmenu", menuItems });
    } else if (
      !selection.isCollapsed &&
      target.firstChild instanceof Text &&
      selection.containsNode(target.firstChild)
    ) {
      sendPlain({ cmdName: "contextmenu", menuItems: [copy] });
    }
  });
}
