import { documentTables } from "../calls/documents/tables.ts";
import { callTables } from "../calls/tables.ts";
import { missedStretches, missedTables } from "../conversation/missed.ts";
import { addConversations } from "../conversation/sample.ts";
import {
  absenceColumn,
  absenceTable,
  clientIdColumn,
  conversationTables,
  visibleRoomViews,
} from "../conversation/tables.ts";
import { messageRightTable } from "../drive/messageRights.ts";
import { addSampleDrive } from "../drive/sample.ts";
import { basedOnColumn, driveTables, unsavedTextsOfPages, unsavedTextTable } from "../drive/tables.ts";
import type { Events } from "../events.ts";
import { addSampleMeeting, sampleMeetingCalledOff } from "../meetings/sample.ts";
import { calledColumn, meetingTables } from "../meetings/tables.ts";
import { fileRuleTable } from "../message/fileCheck.ts";
import { favouriteTable } from "../message/keeping.ts";
import { addListIndexes, findableView, renewalTables, searchTables } from "../message/searchIndex.ts";
import { addSamplePackage, packagedStickerTable } from "../message/stickerPackages.ts";
import { stickerTable } from "../message/stickers.ts";
import { sensitiveWordTable } from "../message/words.ts";
import { phoneRequestTable } from "../profile/phone.ts";
import { addSample, madeUpNames } from "../profile/sample.ts";
import { otherCapitalsView, peopleTables } from "../profile/tables.ts";
import { addMapService, addTestEnvironments, useTable } from "../setting/tables.ts";
import { addAnnouncements, announcementTables } from "../sites/announcements.ts";
import { leaveTables } from "../sites/leave/requests.ts";
import { meetingRoomTables } from "../sites/meetingRooms/bookings.ts";
import { providerGuessColumns, providerTables } from "../sites/provider/accounts.ts";
import { webSignInTable } from "../sites/signIns.ts";
import { addSites, addSitesSecret } from "../sites/tables.ts";
import { clockTable } from "../timekeeping.ts";
import { attendanceTable } from "../workbench/attendance.ts";
import { mediaTable } from "../workbench/media.ts";
import { addSampleApps } from "../workbench/sampleApps.ts";
import { addSamplePages } from "../workbench/samplePages.ts";
import { appDetailColumns, appTables, firstAppTables, launchCodeTable } from "../workbench/tables.ts";
import { type Database, openDatabase, openForReading, type Reader, type Writer } from "./database.ts";
import { switchTable } from "./switches.ts";

/** The data that all clients of the organisation share. It can be read directly, and is changed by `commit`. */
export interface Organisation extends Reader, Pick<Database, "setPatient" | "settle" | "emptyLog" | "close"> {
  readonly file: string;
  /** Stores the work together with the events it announces, or nothing of both. The work cannot wait for anything. */
  commit<Result>(work: (change: Change) => Result): Result;
}

export interface Change extends Writer {
  /** Adds an event that every client gets, this one too. */
  announce<Kind extends keyof Events>(kind: Kind, event: Events[Kind]): void;
}

/** Events are kept this long. A client that was off for longer reads everything anew. */
const DAYS_KEPT = 1;
const EVENTS_BETWEEN_CLEANINGS = 1000;

// AUTOINCREMENT, because numbers of deleted events must not be used again: clients would take the new events for known
// ones.
const eventTable = `
  CREATE TABLE organisation (id TEXT NOT NULL) STRICT;
  INSERT INTO organisation VALUES (lower(hex(randomblob(16))));
  CREATE TABLE events (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    time INTEGER NOT NULL DEFAULT (unixepoch()),
    kind TEXT NOT NULL,
    event TEXT NOT NULL
  ) STRICT;`;

export const versions = [
  eventTable,
  switchTable,
  peopleTables,
  addSample,
  useTable,
  firstAppTables,
  conversationTables,
  addConversations,
  favouriteTable,
  stickerTable,
  sensitiveWordTable,
  clientIdColumn,
  fileRuleTable,
  packagedStickerTable,
  addSamplePackage,
  launchCodeTable,
  addMapService,
  addTestEnvironments,
  searchTables,
  addListIndexes,
  webSignInTable,
  addSites,
  announcementTables,
  addAnnouncements,
  appTables,
  appDetailColumns,
  mediaTable,
  addSampleApps,
  leaveTables,
  meetingRoomTables,
  attendanceTable,
  addSamplePages,
  phoneRequestTable,
  providerTables,
  clockTable,
  callTables,
  meetingTables,
  addSampleMeeting,
  documentTables,
  driveTables,
  addSampleDrive,
  unsavedTextTable,
  absenceColumn,
  absenceTable,
  findableView,
  otherCapitalsView,
  renewalTables,
  calledColumn,
  missedTables,
  addSitesSecret,
  providerGuessColumns,
  visibleRoomViews,
  messageRightTable,
  missedStretches,
  madeUpNames,
  sampleMeetingCalledOff,
  basedOnColumn,
  unsavedTextsOfPages,
];

export function openOrganisation(file: string): Organisation {
  const writing = openDatabase(file, { versions, synchronous: "NORMAL" });
  const reading = openForReading(file);
  const { row, rows, run } = writing;
  const change: Change = { row, rows, run, announce: (kind, event) => announce(writing, kind, JSON.stringify(event)) };
  return {
    file,
    row: reading.row,
    rows: reading.rows,
    commit: (work) => writing.transaction(() => work(change)),
    setPatient: writing.setPatient,
    settle: writing.settle,
    emptyLog: writing.emptyLog,
    close() {
      reading.close();
      writing.close();
    },
  };
}

function announce(writing: Database, kind: string, event: string): void {
  const added = writing.row<{ number: number }>`
    INSERT INTO events (kind, event) VALUES (${kind}, ${event}) RETURNING number`;
  if (added && added.number % EVENTS_BETWEEN_CLEANINGS === 0) {
    writing.run`DELETE FROM events WHERE time < unixepoch() - ${DAYS_KEPT * 24 * 60 * 60}`;
  }
}
