import type { Context } from "../context.ts";
import { recall } from "../profile/facts.ts";
import { policy } from "../profile/policies.ts";

const UNRESTRICTED = 0;
const OUTER = 1;
const INNER = 2;

/**
 * The network in which this client is. If a single address of the server was entered, it is the network of that
 * address.
 */
export function netStatusOf({ organisation, installation }: Pick<Context, "organisation" | "installation">): number {
  const usual = policy(organisation, "netStatus");
  const { inner, outer } = recall(installation, "server") ?? {};
  if (usual === UNRESTRICTED || Boolean(inner?.ip) === Boolean(outer?.ip)) return usual;
  return inner?.ip ? INNER : OUTER;
}
