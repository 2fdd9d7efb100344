/*
 * Maps kinds of tree nodes to SVG path data. A lookup that finds no entry ends at one common sign,
 * so each kind has something to draw.
 */
import { NodeKind } from "../../lib/directory/nodes.ts";
import { STAR } from "../lineIcon/signs.ts";

/**
 * Also drawn for every kind without an entry in the table, not just for groups.
 */
const GROUP =
  "M2.992 16.342a2 2 0 0 1 .094 1.167l-1.065 3.29a1 1 0 0 0 1.236 1.168l3.413-.998a2 2 0 0 1 1.099.092 10 10 0 1 0-4.777-4.719";
const APPLICATION = "M2 21a8 8 0 0 1 13.292-6M15 8a5 5 0 1 1-10 0 5 5 0 0 1 10 0M19 16v6M22 19h-6";
const COMPANY =
  "M10 12h4M10 8h4M14 21v-3a2 2 0 0 0-4 0v3M6 10H4a2 2 0 0 0-2 2v7a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2V9a2 2 0 0 0-2-2h-2M6 21V5a2 2 0 0 1 2-2h8a2 2 0 0 1 2 2v16";
const FOLDER =
  "M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.69-.9L9.6 3.9A2 2 0 0 0 7.93 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2Z";

/** The sign of the whole organisation. */
export const ORGANISATION =
  "M17 16h4a1 1 0 0 1 1 1v4a1 1 0 0 1-1 1h-4a1 1 0 0 1-1-1v-4a1 1 0 0 1 1-1M3 16h4a1 1 0 0 1 1 1v4a1 1 0 0 1-1 1H3a1 1 0 0 1-1-1v-4a1 1 0 0 1 1-1M10 2h4a1 1 0 0 1 1 1v4a1 1 0 0 1-1 1h-4a1 1 0 0 1-1-1V3a1 1 0 0 1 1-1M5 16v-3a1 1 0 0 1 1-1h12a1 1 0 0 1 1 1v3M12 12V8";

/**
 * Being partial, the table lets a new kind compile without an entry; it then gets the common sign.
 */
const icons: Partial<Record<NodeKind, string>> = {
  [NodeKind.collect]: STAR,
  [NodeKind.apply]: APPLICATION,
  [NodeKind.external]: COMPANY,
  [NodeKind.department]: FOLDER,
};

/** The sign of a folder or a group. */
export const iconOf = (type: NodeKind): string => icons[type] ?? GROUP;
