import { randomInt } from "node:crypto";
import type { UserId } from "../../../bridge/ids.ts";
import type { Reader, Writer } from "../../data/database.ts";
import type { Change } from "../../data/organisation.ts";
import type { Day } from "../days.ts";

export const meetingRoomTables = `
  CREATE TABLE meeting_rooms (id INTEGER PRIMARY KEY, name TEXT NOT NULL, seats INTEGER NOT NULL) STRICT;
  CREATE TABLE meeting_room_bookings (
    id INTEGER PRIMARY KEY,
    room INTEGER NOT NULL REFERENCES meeting_rooms,
    day TEXT NOT NULL,
    /** In which it begins. It lasts for one. */
    hour INTEGER NOT NULL,
    person TEXT NOT NULL REFERENCES people,
    UNIQUE (day, room, hour)
  ) STRICT;
  CREATE VIEW meeting_room_use AS
    SELECT meeting_room_bookings.id, room, meeting_rooms.name AS roomName, day, hour, person, people.name, account
    FROM meeting_room_bookings JOIN meeting_rooms ON meeting_rooms.id = room JOIN people ON people.id = person;`;

const rooms = [
  { name: "松涛厅", seats: 20 },
  { name: "听雨轩", seats: 12 },
  { name: "望岳室", seats: 8 },
  { name: "小会客室", seats: 4 },
];

export function addMeetingRooms(organisation: Writer): void {
  for (const { name, seats } of rooms)
    organisation.run`INSERT INTO meeting_rooms (name, seats) VALUES (${name}, ${seats})`;
}

export interface MeetingRoom {
  id: number;
  name: string;
  seats: number;
}

export interface Slot {
  room: number;
  day: Day;
  hour: number;
}

export interface Booking extends Slot {
  id: number;
  roomName: string;
  person: UserId;
  name: string;
  /** The account, by which applications know people. */
  account: string;
}

export const HOURS = [9, 10, 11, 12, 13, 14, 15, 16, 17] as const;

export const meetingRooms = (organisation: Reader): MeetingRoom[] =>
  organisation.rows`SELECT * FROM meeting_rooms ORDER BY id`;

export const bookingNumbered = (organisation: Reader, id: string): Booking | undefined =>
  organisation.row`SELECT * FROM meeting_room_use WHERE id = ${id}`;

export const bookingsOn = (organisation: Reader, day: Day): Booking[] =>
  organisation.rows`SELECT * FROM meeting_room_use WHERE day = ${day} ORDER BY hour, room`;

export const bookingsOf = (organisation: Reader, person: UserId, from: Day): Booking[] =>
  organisation.rows`
    SELECT * FROM meeting_room_use WHERE person = ${person} AND day >= ${from} ORDER BY day, hour, room`;

/** Links of cancelled bookings are still in chats, and must not lead to a later one: no number comes back. */
const LARGEST_ID = 2 ** 48 - 1;

/** Books a room for an hour, unless somebody has it already. Returns the booking that counts. */
export function book(change: Change, person: UserId, { room, day, hour }: Slot): Booking {
  change.run`
    INSERT INTO meeting_room_bookings (id, room, day, hour, person)
    VALUES (${randomInt(LARGEST_ID)}, ${room}, ${day}, ${hour}, ${person}) ON CONFLICT DO NOTHING`;
  return change.row<Booking>`
    SELECT * FROM meeting_room_use WHERE room = ${room} AND day = ${day} AND hour = ${hour}`!;
}

export function cancel(change: Change, id: number): void {
  change.run`DELETE FROM meeting_room_bookings WHERE id = ${id}`;
}
