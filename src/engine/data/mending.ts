import { existsSync, renameSync, rmSync } from "node:fs";
import { DatabaseSync, type SQLInputValue } from "node:sqlite";
import { troubleOf } from "../../common/trouble.ts";
import { hasContent } from "../../fileSystem/places.ts";
import type { Reader } from "./database.ts";

export function isEmptied(file: string): boolean {
  return existsSync(file) && !hasContent(file);
}

/** Reads the whole store: for small ones only. */
export function isSound(store: Reader): boolean {
  try {
    return store.row<{ quick_check: string }>`PRAGMA quick_check(1)`?.quick_check === "ok";
  } catch (error) {
    return troubleOf(error) !== "damaged";
  }
}

/**
 * Puts a new store, as `make` makes it, in the place of a damaged one, with all that can be read out of that. Answers
 * under which name the damaged one stays.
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
      // Nothing that stands in the damaged store's own schema becomes part of a statement.
      const columns = to.prepare("SELECT name FROM pragma_table_info(?)").all(name!);
      const names = columns.map((column) => column.name).join();
      const add = to.prepare(`INSERT OR IGNORE INTO ${name} (${names}) VALUES (${columns.map(() => "?")})`);
      for (const row of readableRows(from, `SELECT ${names} FROM ${name}`)) {
        try {
          add.run(...Object.values(row));
        } catch (error) {
          if (troubleOf(error)) throw error; // else the row is no longer one of this table
        }
      }
    }
    to.exec("COMMIT");
  } finally {
    if (from.isOpen) from.close();
    to.close();
  }
}

/** From both ends of the table as far as they go, some twice. The first column has to be that of its order. */
function* readableRows(from: DatabaseSync, query: string): Generator<Record<string, SQLInputValue>> {
  for (const order of ["ASC", "DESC"]) {
    try {
      if (!from.isOpen) from.open();
      from.exec("PRAGMA writable_schema = ON"); // reads also a file that has been cut short
      yield* from.prepare(`${query} ORDER BY 1 ${order}`).iterate();
    } catch {
      // This is where it cannot be read.
    }
  }
}
