import type { MediaHolder, MediaOrder } from "../../bridge/media.ts";
import type { Client } from "./client.ts";

/** Replaces the window of a call: answers the engine's orders without any device. */
export function openCallWindow(client: Client, answer: (order: MediaOrder) => number = () => 0) {
  const orders: (MediaOrder & { holder: MediaHolder })[] = [];
  client.onPush("media/order", ({ holder, orderId, order }) => {
    orders.push({ ...order, holder });
    client.ask("media/done", { orderId, code: answer(order) });
  });
  return orders;
}

/** Leaves the call, as closing the window does. Does nothing for somebody who is in none. */
export async function leaveTalk(client: Client): Promise<void> {
  const { roomId } = await client.ask("voip/getCurrentRoom");
  if (roomId) await client.ask("voip/closeVoipRoom", { roomId, reason: 1 });
}
