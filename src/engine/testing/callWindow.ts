import type { MediaHolder, MediaOrder } from "../../bridge/media.ts";
import type { Client } from "./client.ts";

/** Stands for the window that holds a client's calls: does what the engine orders, without any device. */
export function openCallWindow(client: Client, answer: (order: MediaOrder) => number = () => 0) {
  const orders: (MediaOrder & { holder: MediaHolder })[] = [];
  client.onPush("media/order", ({ holder, orderId, order }) => {
    orders.push({ ...order, holder });
    client.ask("media/done", { orderId, code: answer(order) });
  });
  return orders;
}

/** As whoever closes that window. Nothing for somebody who talks to nobody. */
export async function leaveTalk(client: Client): Promise<void> {
  const { roomId } = await client.ask("voip/getCurrentRoom");
  if (roomId) await client.ask("voip/closeVoipRoom", { roomId, reason: 1 });
}
