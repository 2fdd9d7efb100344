/*
 * Turns a person's record into the short list of fields for the header. A main department chain is
 * chosen first and supplies both department and job. Each field is then built if it is switched
 * on, and those that are off or empty are filtered out at the end. Nothing is stored or fetched,
 * so the result depends on the arguments alone.
 */
import type { CorpInfo } from "../../../../../bridge/commands/profileSettings.ts";
import type { DepartmentId, UserRecord } from "../../../../../bridge/people.ts";
import type { VisibleFields } from "../../../../components/profileCard/visibleFields.ts";

export interface PeerField {
  kind: "phone" | "email" | "department" | "position";
  value: string;
  /** The department to show in the directory, with those above it, from the top down. */
  departmentIds?: DepartmentId[];
}

type Peer = Pick<UserRecord, "phone" | "emailAddr" | "position" | "unitName" | "unitId" | "allDepartmentInfo">;

/** The fields that the organisation has chosen for this place. For people of other units only the unit is shown. */
export function peerFields(
  peer: Peer,
  shown: CorpInfo,
  visible: Pick<VisibleFields, "phone" | "email" | "position">,
  ownUnitId: DepartmentId | null,
): PeerField[] {
  // The last entry of a chain is the person's own department, so the main mark is looked for
  // there. Without one, the first chain serves.
  const chains = peer.allDepartmentInfo ?? [];
  const main =
    chains.find(({ departmentIdInfoArray }) => departmentIdInfoArray.at(-1)?.is_main_department) ?? chains[0];

  function department(): Omit<PeerField, "kind"> {
    const { unitId, unitName } = peer;
    // An own unit that is null is treated like the same unit, so the department is shown. A unit
    // without a name also falls through to it.
    if (ownUnitId !== null && unitId !== undefined && unitId !== ownUnitId && unitName) {
      // If no chain contains the unit, its id alone is the path, and the slice below keeps just
      // that one.
      const way = chains.find(({ departmentIds }) => departmentIds.includes(unitId))?.departmentIds ?? [unitId];
      return { value: unitName, departmentIds: way.slice(0, way.indexOf(unitId) + 1) };
    }
    // "总院/二院/研发部" gives "研发部", while the ids keep the whole path. Without a chain the value is
    // empty and the field drops out.
    const value = main?.departmentChainDesc.split("/").at(-1) ?? "";
    return { value, departmentIds: main?.departmentIds ?? [] };
  }

  // The order here is the order of the result. An empty job falls back to the position in the
  // person's record.
  const fields: (PeerField | undefined | false)[] = [
    shown.isShowTel && visible.phone && { kind: "phone", value: peer.phone },
    shown.isShowEmail && visible.email && { kind: "email", value: peer.emailAddr },
    shown.isShowParty && { kind: "department", ...department() },
    shown.isShowDuty &&
      visible.position && { kind: "position", value: main?.departmentIdInfoArray.at(-1)?.job || peer.position },
  ];
  return fields.filter((field) => field !== undefined && field !== false && field.value !== "") as PeerField[];
}
