/*
 * Opens small databases in a temporary folder, made anew for each test, and checks what
 * openDatabase promises about versions, folder rights, closed connections and simultaneous starts.
 * The version lists are made up for the test, as the file stores only how many versions it has.
 * Most steps run in one thread; the last test needs real threads, because openDatabase blocks its
 * own thread until it is done.
 */
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { afterEach, beforeEach, expect, test } from "vitest";
import { troubleOf } from "../../common/trouble.ts";
import { openDatabase, type Writer } from "./database.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-database-"));
});

afterEach(() => rmSync(folder, { recursive: true }));

test("a database of an earlier version is updated, one of a later version is not touched", () => {
  // Each call opens the same file with another list, as programs of different age would.
  const open = (...versions: string[]) => openDatabase(join(folder, "x.db"), { versions, synchronous: "NORMAL" });
  const first = "CREATE TABLE people (name TEXT)";
  const second = "ALTER TABLE people ADD COLUMN age INTEGER DEFAULT 7";
  const old = open(first);
  old.run`INSERT INTO people VALUES ('Anna')`;
  old.close();
  const grown = open(first, second);
  const people = grown.rows`SELECT name, age FROM people`;
  grown.close();

  expect(people.map((person) => ({ ...Object(person) }))).toEqual([{ name: "Anna", age: 7 }]);
  // The file now counts two versions and this list has one. The refusal comes before any table is
  // touched.
  expect(() => open(first)).toThrow("newer version");
});

test("the first rows of a new file can use columns that later versions add", () => {
  const tables = "CREATE TABLE people (name TEXT)";
  const old = openDatabase(join(folder, "old.db"), { versions: [tables], synchronous: "NORMAL" });
  old.run`INSERT INTO people VALUES ('Anna')`;
  old.close();
  // Names a column that only the third version adds. This works because the tables of all missing
  // versions are made before the first function runs.
  const fill = (database: Writer) => database.run`INSERT INTO people (name, age) VALUES ('Ben', 8)`;
  const versions = [tables, fill, "ALTER TABLE people ADD COLUMN age INTEGER DEFAULT 7"];
  // The new file lacks all three versions and gets only Ben. The old one has the first already, so
  // Anna is there when the column is added and takes its default of 7, and Ben is written after
  // that.
  const people = ["new.db", "old.db"].map((file) => {
    const database = openDatabase(join(folder, file), { versions, synchronous: "NORMAL" });
    const rows = database.rows<object>`SELECT name, age FROM people`.map((row) => ({ ...row }));
    database.close();
    return rows;
  });

  expect(people).toEqual([
    [{ name: "Ben", age: 8 }],
    [
      { name: "Anna", age: 7 },
      { name: "Ben", age: 8 },
    ],
  ]);
});

test("a folder that is made for a database is closed to other users of the machine", () => {
  const made = join(folder, "new");
  openDatabase(join(made, "deeper", "x.db"), { versions: [], synchronous: "NORMAL" }).close();
  // The outer of the two new folders is checked, since the mode has to hold for each folder made
  // on the way. The mask drops the bits for the file type.
  expect(statSync(made).mode & 0o777).toBe(0o700);
});

test("using a closed database has its own error, although the platform uses the same code for others", () => {
  const database = openDatabase(join(folder, "x.db"), { versions: [], synchronous: "NORMAL" });
  const read = () => database.row`SELECT 1`;
  // Prepares the statement while the database is open. The later call finds it among the prepared
  // ones, and still has to be told that the database is closed.
  read();
  database.close();
  // Closing a stream's controller twice fails with ERR_INVALID_STATE, the code that node:sqlite
  // also gives for a closed database. It must not be taken for one.
  const closeTwice = () =>
    new ReadableStream({
      start(controller) {
        controller.close();
        controller.close();
      },
    });
  const troubles = [read, () => database.transaction(read), database.settle, closeTwice].map((work) => {
    try {
      return work();
    } catch (error) {
      return troubleOf(error) ?? (error as NodeJS.ErrnoException).code;
    }
  });
  expect(troubles).toEqual(["closed", "closed", "closed", "ERR_INVALID_STATE"]);
});

test("several clients can create the same file at the same moment", async () => {
  // Runs as CommonJS, since a worker started from text gets require; the module itself is loaded
  // by import(). For each file a thread adds itself to a counter and spins until all have arrived,
  // so that they open it together. One of them makes the table, and the others have to notice that
  // inside their own transaction, or CREATE TABLE would fail for them.
  const openNewFiles = `
    const { parentPort, workerData: { module, folder, arrived, clients } } = require("node:worker_threads");
    const options = { versions: ["CREATE TABLE people (name TEXT)"], synchronous: "NORMAL" };
    import(module).then(({ openDatabase }) => {
      const failures = [];
      for (let file = 0; file < arrived.length; file++) {
        Atomics.add(arrived, file, 1);
        while (Atomics.load(arrived, file) < clients);
        try {
          openDatabase(folder + "/" + file, options).close();
        } catch (error) {
          failures.push(error.message);
        }
      }
      parentPort.postMessage(failures);
    });`;
  const clients = 4;
  // 40 counters of four bytes, one for each file and shared by all threads. The length of this
  // array is also the number of files.
  const arrived = new Int32Array(new SharedArrayBuffer(4 * 40));
  const workerData = { folder, arrived, clients, module: new URL("./database.ts", import.meta.url).href };

  const failures = Array.from({ length: clients }, () => {
    const client = new Worker(openNewFiles, { eval: true, workerData });
    return new Promise((resolve) => client.once("message", resolve));
  });

  // Each thread reports a list of messages, empty if all went well, so a failure shows its text
  // here.
  expect((await Promise.all(failures)).flat()).toEqual([]);
});
