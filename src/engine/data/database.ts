import { accessSync, constants, mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { DatabaseSync, type DatabaseSyncOptions, type SQLInputValue, type StatementSync } from "node:sqlite";
import { caseless } from "../../common/caseless.ts";
import { failureOf, namingFile, troubleOf, UnusableFile } from "../../common/trouble.ts";
import { hasContent, ifThere } from "../../fileSystem/places.ts";
import { chooseName } from "../profile/readableName.ts";
import { steadyClock } from "../timekeeping.ts";
import { appName } from "../workbench/appName.ts";
import { markAfter, realPlaceOf, restoreOwnLog } from "./ownLog.ts";

/**
 * Statements are templates: a `${value}` is bound to the statement and never becomes part of its text.
 * `Row` names the columns that the statement selects. Ids of 64 bits are kept as TEXT. Names are compared by
 * `caseless(name)`, for `lower` knows only A to Z. `readable(name, english_name, hides)` is the one that the
 * reader can read, and so is `app_name(id, name)` for an application. Tables, views and indexes cannot use these three:
 * other programs lack them.
 */
export interface Reader {
  row<Row>(sql: TemplateStringsArray, ...values: SQLInputValue[]): Row | undefined;
  rows<Row>(sql: TemplateStringsArray, ...values: SQLInputValue[]): Row[];
}

export interface Writer extends Reader {
  run(sql: TemplateStringsArray, ...values: SQLInputValue[]): void;
}

export interface Database extends Writer {
  /** Stores all of the work or, when it throws, nothing. The work cannot wait for anything. */
  transaction<Result>(work: () => Result): Result;
  /** Whether a transaction waits up to three seconds for those of other clients, or only for a moment. */
  setPatient(isPatient: boolean): void;
  /**
   * Moves what was written last from the write-ahead log into the file. SQLite does so by itself after some megabytes,
   * which takes noticeably long: whoever writes much calls this after each part.
   */
  settle(): void;
  /** Moves all of the log into the file and empties it, unless others are reading. */
  emptyLog(): void;
  close(): void;
}

type Fill = (database: Writer) => void;

/** What one version adds to the file: tables and columns as SQL text, their first rows as a function. */
export type Version = string | Fill | { tables: string; fill: Fill };

interface Options {
  /**
   * The file stores how many of these it has. Of those it lacks all tables are made first, then all rows are written: a
   * function therefore has to cope with columns of later versions, and names those that it fills. New versions are added
   * at the end; what has been released never changes.
   */
  versions: readonly Version[];
  /**
   * With both settings, changes survive a crash of the client. "FULL" waits for the disk each time, and they survive a
   * power cut too.
   */
  synchronous: "NORMAL" | "FULL";
}

const LONGEST_WAIT_FOR_OTHERS_MS = 3000;
const MOMENT_MS = 20;

export function openDatabase(file: string, options: Options): Database {
  let connection: DatabaseSync | undefined;
  try {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 }); // other users of the machine could read the file
    restoreOwnLog(file);
    // SQLite would open it for reading only, and each change would fail.
    const real = realPlaceOf(file);
    for (const part of [file, `${real}-wal`, `${real}-shm`]) ifThere(() => accessSync(part, constants.W_OK));
    connection = connect(file);
    return prepare(connection, `${real}-wal`, options);
  } catch (error) {
    connection?.close(); // the garbage collector would close it later, and delete the log of the next connection
    throw failureOf(error).path ? error : namingFile(file, error);
  }
}

function connect(file: string, options: DatabaseSyncOptions = {}): DatabaseSync {
  const connection = new DatabaseSync(file, { timeout: LONGEST_WAIT_FOR_OTHERS_MS, ...options });
  connection.function("caseless", { deterministic: true, directOnly: true }, (text) =>
    text === null ? null : caseless(String(text)),
  );
  connection.function("readable", { directOnly: true }, (name, englishName, hides) =>
    chooseName(String(name), String(englishName), Number(hides)),
  );
  connection.function("app_name", { directOnly: true }, (id, name) =>
    name === null ? null : appName(Number(id), String(name)),
  );
  // Deadlines in statements and tables do not follow a clock that jumps either. "deterministic" lets SQLite ask once for
  // each run of a statement: asking anew for each row takes seconds in a long table, and keeps others from writing.
  connection.function("unixepoch", { deterministic: true }, () => steadyClock.seconds());
  return connection;
}

function prepare(connection: DatabaseSync, log: string, { versions, synchronous }: Options): Database {
  useWriteAheadLog(connection);
  const exec = (sql: string) => ifOpen(connection).exec(sql);
  exec(`PRAGMA synchronous = ${synchronous}`);

  const all = statements(connection);
  const rowsChanged = () => all.row<{ count: number }>`SELECT total_changes() AS count`!.count;
  const lastMark = () => all.row<{ application_id: number }>`PRAGMA application_id`!.application_id;
  const leaveMark = () => exec(`PRAGMA application_id = ${markAfter(lastMark())}`);

  /** Leaves at most one mark: by the mark before it, a log is known as the file's own. */
  const change = <Result>(work: () => Result, isAlwaysMarked: boolean): Result => {
    exec("BEGIN IMMEDIATE");
    try {
      const before = rowsChanged();
      const result = work();
      if (result instanceof Promise) throw new TypeError("A transaction cannot wait for a promise");
      if (isAlwaysMarked || rowsChanged() !== before) leaveMark(); // new tables do not count as changed rows
      exec("COMMIT");
      return result;
    } catch (error) {
      if (connection.isTransaction) exec("ROLLBACK");
      throw error;
    }
  };

  const transaction = <Result>(work: () => Result) => {
    if (!hasContent(log)) partFromCopies();
    return change(work, false);
  };

  const setPatient = (isPatient: boolean) =>
    exec(`PRAGMA busy_timeout = ${isPatient ? LONGEST_WAIT_FOR_OTHERS_MS : MOMENT_MS}`);

  const settle = () => exec("PRAGMA wal_checkpoint(PASSIVE)");

  const emptyLog = () => exec("PRAGMA wal_checkpoint(TRUNCATE)");

  /**
   * What is written stays in the log for long, and meanwhile the file is the same as a copy that was made before. So it
   * first gets a mark of its own, or the log would fit both.
   */
  function partFromCopies(): void {
    change(() => {}, true);
    emptyLog();
  }

  const more = { transaction, setPatient, settle, emptyLog, close: () => close(connection) };
  const database = { ...all, ...more };
  if (lastMark() === 0 || versionOf(database) !== versions.length) {
    change(() => {
      // Another client may have been quicker.
      const present = versionOf(database);
      if (present > versions.length) throw new UnusableFile("newer", "written by a newer version of this program");
      const missing = versions.slice(present);
      for (const version of missing) exec(tablesOf(version));
      for (const version of missing) fillOf(version)?.(database);
      exec(`PRAGMA user_version = ${versions.length}`);
    }, true);
    // A log that begins with this would fit the backup that was made just before, and any file that has no mark yet.
    emptyLog();
  }
  return database;
}

function tablesOf(version: Version): string {
  if (typeof version === "string") return version;
  return typeof version === "function" ? "" : version.tables;
}

function fillOf(version: Version): Fill | undefined {
  if (typeof version === "string") return undefined;
  return typeof version === "function" ? version : version.fill;
}

/**
 * SQLite does not wait for other clients when the mode is set, and several may start on a new file at the same time.
 */
function useWriteAheadLog(connection: DatabaseSync): void {
  const end = performance.now() + LONGEST_WAIT_FOR_OTHERS_MS;
  for (;;) {
    try {
      connection.exec("PRAGMA journal_mode = WAL");
      return;
    } catch (error) {
      if (troubleOf(error) !== "inUse" || performance.now() > end) throw error;
    }
  }
}

/** A second connection to a file that is open already. It refuses every change. */
export function openForReading(file: string): Reader & Pick<Database, "close"> {
  const connection = connect(file, { readOnly: true });
  const { row, rows } = statements(connection);
  return { row, rows, close: () => close(connection) };
}

/** Work that goes on after the client has closed the file fails with a reason of its own, because it is no fault. */
function ifOpen(connection: DatabaseSync): DatabaseSync {
  if (!connection.isOpen) throw new UnusableFile("closed", "the database is closed");
  return connection;
}

/** May be called twice. */
function close(connection: DatabaseSync): void {
  if (connection.isOpen) connection.close();
}

function versionOf(database: Reader): number {
  return database.row<{ user_version: number }>`PRAGMA user_version`?.user_version ?? 0;
}

function statements(connection: DatabaseSync): Writer {
  // A template literal gives the same object each time its line runs, so each statement is prepared once.
  const prepared = new Map<TemplateStringsArray, StatementSync>();
  const statement = (sql: TemplateStringsArray) => {
    const open = ifOpen(connection);
    const known = prepared.get(sql);
    if (known) return known;
    const added = open.prepare(sql.join("?"));
    prepared.set(sql, added);
    return added;
  };
  return {
    row: <Row>(sql: TemplateStringsArray, ...values: SQLInputValue[]) =>
      statement(sql).get(...values) as Row | undefined,
    rows: <Row>(sql: TemplateStringsArray, ...values: SQLInputValue[]) => statement(sql).all(...values) as Row[],
    run: (sql, ...values) => void statement(sql).run(...values),
  };
}
