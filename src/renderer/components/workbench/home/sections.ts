import type { WorkbenchApp } from "../../../../bridge/workbench.ts";
import { COMMON_GROUP } from "../../../../common/workbench.ts";
import type { AppGroup } from "../../../store/modules/workbench/state.ts";

/** A section of the page: a group of applications, or several groups with key figures. */
export interface Section {
  id: string;
  groups: AppGroup[];
  hasFigures: boolean;
}

const showsFigures = ({ groupId, groupType }: AppGroup) => groupId !== COMMON_GROUP && groupType === 1;

export function sectionsOf(groups: readonly AppGroup[]): Section[] {
  const sections: Section[] = [];
  for (const group of groups) {
    const hasFigures = showsFigures(group);
    const last = sections.at(-1);
    if (hasFigures && last?.hasFigures) {
      last.groups.push(group);
      last.id += `:${group.groupId}`;
    } else {
      sections.push({ id: String(group.groupId), groups: [group], hasFigures });
    }
  }
  return sections;
}

const ROWS_WHEN_FOLDED = 2;

/** The applications that a folded group shows. The last place shows how many more there are. */
export function whenFolded(apps: readonly WorkbenchApp[], columns: number): readonly WorkbenchApp[] {
  const room = ROWS_WHEN_FOLDED * columns;
  return apps.length > room ? apps.slice(0, room - 1) : apps;
}

const NARROW = 960;
const WIDE = 1176;
const NARROWEST_CELL = 137;
/** The margins of page and group. */
const MARGINS = 56;

/** `besides`: the part of the window's width that does not belong to the page. */
export function columnsIn(windowWidth: number, besides: number): number {
  if (windowWidth <= NARROW) return 5;
  return Math.min(7, Math.floor((Math.min(windowWidth, WIDE) - besides - MARGINS) / NARROWEST_CELL));
}
