import type { ContactJump } from "../../../bridge/contactJump.ts";
import type { DepartmentId } from "../../../bridge/people.ts";
import { currentContactApi } from "../contactApi.ts";

/** As `ContactTree` jumps to it: the ids of the rows from the top down, joined by "/". Empty when it leads nowhere. */
export async function computeContactPath(jump: ContactJump): Promise<string> {
  const { type, userId, isJumpToDepartment, departmentIds = [] } = jump;
  if (type !== undefined) return [type, userId].filter((id) => id !== undefined).join("/");
  if (departmentIds.length === 0) return "";
  if (isJumpToDepartment) return departmentIds.join("/");
  const shown = departmentIds.slice(await firstShown(jump, departmentIds));
  return shown.length > 0 && userId ? [...shown, userId].join("/") : shown.join("/");
}

/** With units, the directory may show only the lower part of a person's departments. */
async function firstShown(jump: ContactJump, departmentIds: readonly DepartmentId[]): Promise<number> {
  const { departmentChain = "", departmentChainDesc = "" } = jump;
  const unit = await currentContactApi.getMainUnit().catch(() => undefined);
  if (!unit || !departmentIds.includes(unit.departmentId)) return 0;
  const [first = ""] = departmentChainDesc.split("/");
  const place = departmentChain.split("/").indexOf(first);
  return place < 0 ? departmentIds.length : place;
}
