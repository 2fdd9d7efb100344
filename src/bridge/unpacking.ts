/** Long texts of the host are compressed. Decompressing takes a while, so later messages wait, to keep the order. */
export function unpackingInOrder(hear: (text: string) => void): (text: string, isPacked?: boolean) => void {
  const waiting: (string | Promise<string>)[] = [];

  async function hearWaiting(): Promise<void> {
    for (; waiting.length > 0; waiting.shift()) {
      await Promise.resolve(waiting[0]!).then(hear).catch(reportError);
      await nextTask(); // lets the code that has waited for this text run before the next one is delivered
    }
  }

  return (text, isPacked) => {
    if (!isPacked && waiting.length === 0) return hear(text);
    if (waiting.push(isPacked ? unpack(text) : text) === 1) hearWaiting();
  };
}

function unpack(packed: string): Promise<string> {
  const bytes = new Response(Uint8Array.fromBase64(packed)).body!;
  return new Response(bytes.pipeThrough(new DecompressionStream("deflate"))).text();
}

/** A timer would take a second in a hidden window. */
export function nextTask(): Promise<unknown> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(undefined);
  });
}
