/*
 * Builds the path of department names that is shown for a contact's node. Nodes of the ordinary
 * tree carry their ancestors with them, so the path is read from `parent`; found nodes and those
 * under a `collect` root do not show it that way, so the chain is requested by id.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import type { DepartmentId } from "../../../../bridge/people.ts";
import type { TreeNode } from "../../../components/contactTree/node.ts";
import { currentContactApi } from "../../../lib/contactApi.ts";
import { NodeKind } from "../../../lib/directory/nodes.ts";

/** The names of the departments above, from the top down. */
export async function placeOf(node: TreeNode, isFound: boolean): Promise<string> {
  const top = topOf(node);
  if (isFound || top.config.type === NodeKind.collect) return askForPlace(Number(node.config.nodeId));
  const names: string[] = [];
  // Walking upwards meets the innermost first, hence `unshift`. Parents B and then A give A, B,
  // and the result is "B".
  for (let above = node.parent; above; above = above.parent) names.unshift(above.config.name);
  return withoutOutermost(names).join("/");
}

function topOf(node: TreeNode): TreeNode {
  return node.parent ? topOf(node.parent) : node;
}

async function askForPlace(departmentId: DepartmentId): Promise<string> {
  const { code, data } = await request("profile/getDepartmentChainWithDepartmentId", { departmentId });
  if (code !== 0) return "";
  // The chain's last id is dropped: of 1, 5, 9 only 1 and 5 are looked up.
  const above = await currentContactApi.getDepartmentsByIds(data.departmentIds.slice(0, -1));
  return withoutOutermost(above.map(({ name }) => name)).join("/");
}

/** The name of the organisation is left out, unless there is no other. */
const withoutOutermost = (names: string[]) => (names.length > 1 ? names.slice(1) : names);
