import { existsSync, renameSync, rmSync } from "node:fs";
import { DatabaseSync, type SQLInputValue } from "node:sqlite";
import { troubleOf } from "../../common/trouble.ts";
import { hasContent } from "../../fileSystem/places.ts";
import type { Reader } from "./database.ts";

export function isEmptied(file: string): boolean {
  return existsSync(file) && !hasContent(file);
}

/** Reads the whole store, so it is for small ones only. */
export function isSound(store: Reader): boolean {
  try {
    return store.row<{ quick_check: string }>`PRAGMA quick_check(1)`?.quick_check === "ok";
  } catch (error) {
    return troubleOf(error) !== "damaged";
  }
}

/**
 * Replaces a damaged store by a new one, which `make` creates, and copies all rows that can still be read. Returns the
 * path under which the damaged one is kept.
 */
export function replaceDamaged(file: string, make: (file: string) => void): string {
  const fresh = `${file}.new`;
  rmSync(fresh, { force: true });
  make(fresh);
  salvage(file, fresh);
  let count = 1;
  while (existsSync(`${file}.damaged-${count}`)) count += 1;
  const aside = `${file}.damaged-${count}`;
  for (const part of ["", "-wal", "-shm"]) if (existsSync(file + part)) renameSync(file + part, aside + part);
  renameSync(fresh, file);
  return aside;
}

function salvage(damaged: string, fresh: string): void {
  const from = new DatabaseSync(damaged, { readOnly: true, defensive: false, open: false });
  const to = new DatabaseSync(fresh);
  try {
    to.exec("BEGIN");
    const tables = to.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all();
    for (const { name } of tables) {
      // The damaged file may name any columns: only those of the new store become part of a statement.
      const columns = to.prepare("SELECT name FROM pragma_table_info(?)").all(name!);
      const names = columns.map((column) => column.name).join();
      const add = to.prepare(`INSERT OR IGNORE INTO ${name} (${names}) VALUES (${columns.map(() => "?")})`);
      for (const row of readableRows(from, `SELECT ${names} FROM ${name}`)) {
        try {
          add.run(...Object.values(row));
        } catch (error) {
          if (troubleOf(error)) throw error; // otherwise the row does not fit into the table: it is damaged too
        }
      }
    }
    to.exec("COMMIT");
  } finally {
    if (from.isOpen) from.close();
    to.close();
  }
}

/**
 * Reads from both ends of the table up to the damage. Some rows come twice. `query` must select the column by which it
 * sorts first.
 */
function* readableRows(from: DatabaseSync, query: string): Generator<Record<string, SQLInputValue>> {
  for (const order of ["ASC", "DESC"]) {
    try {
      if (!from.isOpen) from.open();
      from.exec("PRAGMA writable_schema = ON"); // lets SQLite open a file that was cut short
      yield* from.prepare(`${query} ORDER BY 1 ${order}`).iterate();
    } catch {
      // The damaged part begins here.
    }
  }
}
