/** Sends and receives messages between a document and our page that shows it. */
interface PageConnection {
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
 * Installs `MivoraJSBridge`, the interface for web apps. The function runs in each document before the site's own
 * scripts. It is sent to the browser as text, so it can use nothing from outside itself.
 */
export function installScriptBridge({ send, hear }: PageConnection): void {
  const invokes = new Map<number, Callback>();
  const listeners = new Map<number, Callback>();
  let invokeSeq = 0;
  let onSeq = 0;

  /** Functions cannot be sent, and some apps pass them where none is expected. */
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
    /** Some apps call this function, which has never done anything. */
    call(): void {},
  };
  Object.defineProperty(globalThis, "MivoraJSBridge", { value: bridge, writable: true, configurable: true });

  // Runs after the page's own listeners, so that a page with its own menu has already handled the event.
  document.addEventListener("contextmenu", (event) => {
    const { target } = event;
    const selection = getSelection();
    if (event.defaultPrevented || !(target instanceof Element) || !selection) return;
    const copy = { label: "复制", role: "copy" };
    const isEditable = target.closest(":read-write") !== null;
    if (isEditable || target.matches("input[readonly], textarea[readonly]")) {
      const enabled = selection.toString() !== "";
      const menuItems = [
        { label: "剪切", role: "cut", enabled: enabled && isEditable },
        { ...copy, enabled },
        { label: "粘贴", role: "paste", enabled: isEditable ? undefined : false },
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
