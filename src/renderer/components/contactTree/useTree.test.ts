/*
 * Runs useTree against a small directory held in memory: top holds a and b, a holds ann and c, b
 * and c hold one person each. A test changes the directory or holds back its answers, acts on the
 * tree, waits with settled, and compares the visible rows or the list of requests. Each test
 * starts with a new tree in its own effect scope, whose first readings are already done.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { type EffectScope, effectScope, nextTick, ref } from "vue";
import { type Children, type NodeConfig, NodeKind } from "../../lib/directory/nodes.ts";
import { type Tree, useTree } from "./useTree.ts";

const person = (nodeId: string): NodeConfig => ({ nodeId, type: NodeKind.user, name: nodeId, size: 32, isLeaf: true });
/**
 * The entries of more come last, so a test can override a field or add a permission check.
 */
const folder = (nodeId: string, more?: Partial<NodeConfig>): NodeConfig => ({
  nodeId,
  type: NodeKind.department,
  name: nodeId,
  size: 32,
  loadData: () => load(nodeId),
  ...more,
});

/** The present content of each folder, and the requests that are not answered yet. */
let directory: Record<string, Children | Error>;
let asked: string[];
/**
 * While this is a pending promise, all requests wait; undefined lets them through.
 */
let hold: Promise<void> | undefined;
const isInSight = ref(true);
let tree: Tree;
let scope: EffectScope;

/**
 * Notes the request before it waits but looks up the content afterwards, so a test can still
 * change the answer of a request that is under way.
 */
async function load(id: string): Promise<Children> {
  asked.push(id);
  await hold;
  const answer = directory[id] ?? [];
  if (answer instanceof Error) throw answer;
  return answer;
}

/**
 * Pending promise callbacks run before setImmediate, so a chain of answered loads is finished by
 * then.
 */
const settled = () => new Promise(setImmediate);
/** One indented word for each row: its name, or the note that is shown instead. */
const shown = () => tree.rows.value.map(({ level, config, note }) => " ".repeat(level) + (note ?? config.name));
const row = (path: string) => tree.rows.value.find((node) => node.path === path)!;

beforeEach(async () => {
  directory = {
    top: [folder("a", { flat: true }), folder("b")],
    a: [person("ann"), folder("c")],
    b: [person("bob")],
    c: [person("ann")],
  };
  asked = [];
  hold = undefined;
  isInSight.value = true;
  scope = effectScope();
  tree = scope.run(() =>
    useTree(
      () => load("top"),
      () => isInSight.value,
    ),
  )!;
  await settled();
  // Vitest calls the returned function after each test, which ends the watchers of the tree.
  return () => scope.stop();
});

test("folders are loaded when they are opened, and stay open when others above them close", async () => {
  // Being flat, a is open without a click, which is why it has been loaded already.
  expect(shown()).toEqual(["a", " ann", " c", "b"]);
  await tree.toggle(row("a/c"));
  await tree.toggle(row("a"));
  expect(shown()).toEqual(["a", "b"]);
  await tree.toggle(row("a"));
  expect(shown()).toEqual(["a", " ann", " c", "  ann", "b"]);
  // c keeps its open state and rows while a is closed, so reopening a asks for neither again.
  expect(asked).toEqual(["top", "a", "c"]);
});

test("a folder that is clicked again while it loads is loaded once", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  hold = promise;
  for (const isOpen of [true, false, true]) {
    // Not awaited, since the load is held back: the folder must open and close before the answer
    // comes.
    tree.toggle(row("b"));
    await settled();
    expect(row("b").isOpen).toBe(isOpen);
  }
  resolve();
  await settled();
  expect(shown()).toEqual(["a", " ann", " c", "b", " bob"]);
  expect(asked).toEqual(["top", "a", "b"]);
});

test("a folder that changes while it loads is loaded again, and the older answer is dropped", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  hold = promise;
  tree.toggle(row("b"));
  await settled();
  tree.refresh((id) => id === "b");
  tree.refresh((id) => id === "b");
  directory.b = [person("bea")];
  resolve();
  await settled();
  // The two refreshes during the first load lead to one further load, not two.
  expect(asked).toEqual(["top", "a", "b", "b"]);
  expect(shown()).toEqual(["a", " ann", " c", "b", " bea"]);
});

test("a folder that cannot be loaded says so, and the next click tries again", async () => {
  directory.b = new Error("gone");
  await tree.toggle(row("b"));
  expect(shown().slice(-2)).toEqual(["b", " failed"]);
  directory.b = [person("bob")];
  await tree.toggle(row("b"));
  expect(shown().slice(-2)).toEqual(["b", " bob"]);
});

test("a folder that cannot be loaded again keeps its rows", async () => {
  directory.a = new Error("gone");
  tree.refresh((id) => id === "a");
  await settled();
  // The note comes before the old rows, which stay visible until the retry brings new ones.
  expect(shown()).toEqual(["a", " failed", " ann", " c", "b"]);
  directory.a = [person("amy")];
  tree.retry(row("a"));
  await settled();
  expect(shown()).toEqual(["a", " amy", "b"]);
});

test("a slow folder says after a while that it is loading, and an incomplete one waits for a push", async () => {
  // setImmediate must stay real, or settled would never resolve.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { promise, resolve } = Promise.withResolvers<void>();
  hold = promise;
  directory.b = "notReady";
  tree.toggle(row("b"));
  await settled();
  vi.advanceTimersByTime(199);
  expect(shown().slice(-1)).toEqual(["b"]);
  vi.advanceTimersByTime(1);
  expect(shown().slice(-2)).toEqual(["b", " loading"]);
  vi.useRealTimers();
  resolve();
  await settled();
  // The answer "notReady" leaves the note in place; a refresh has to ask again.
  expect(shown().slice(-2)).toEqual(["b", " loading"]);
  directory.b = [person("bob")];
  tree.refresh((id) => id === "b");
  await settled();
  expect(shown().slice(-2)).toEqual(["b", " bob"]);
});

test("changes in a closed folder are loaded when it is opened", async () => {
  await tree.toggle(row("b"));
  await tree.toggle(row("b"));
  directory.b = [person("bea")];
  tree.refresh((id) => id === "b");
  expect(asked).toEqual(["top", "a", "b"]);
  await tree.toggle(row("b"));
  expect(shown().slice(-2)).toEqual(["b", " bea"]);
});

test("changes of a hidden tree are loaded once, when it is shown", async () => {
  isInSight.value = false;
  // Gives watchers of isInSight the chance to run before the change comes.
  await nextTick();
  directory.a = [person("amy")];
  for (let change = 0; change < 3; change++) tree.refresh((id) => id === "a");
  await settled();
  expect(asked).toEqual(["top", "a"]);
  expect(shown()).toEqual(["a", " ann", " c", "b"]);
  isInSight.value = true;
  await settled();
  expect(asked).toEqual(["top", "a", "a"]);
  expect(shown()).toEqual(["a", " amy", "b"]);
});

test("revealing a row in a hidden tree loads it at once", async () => {
  isInSight.value = false;
  await nextTick();
  directory.b = [person("bea")];
  tree.refresh((id) => id === "b");
  expect(await tree.reveal("b/bea")).toBe(true);
  expect(shown()).toEqual(["a", " ann", " c", "b", " bea"]);
});

test("revealing a row opens all folders above it", async () => {
  expect(await tree.reveal("a/c/ann")).toBe(true);
  expect(shown()).toEqual(["a", " ann", " c", "  ann", "b"]);
  // b can be read but has no ann; x is no folder at all.
  expect(await tree.reveal("b/ann")).toBe(false);
  expect(await tree.reveal("x/ann")).toBe(false);
});

test("a folder that may not be opened stays closed, and the permission is checked once", async () => {
  const mayOpen = vi.fn(async () => false);
  directory.top = [folder("a", { checkExpandAuth: mayOpen }), folder("b", { forbidden: true })];
  // The tree from beforeEach has read the old top already, so a second one is made.
  tree = scope.run(() =>
    useTree(
      () => load("top"),
      () => isInSight.value,
    ),
  )!;
  await settled();
  // Both clicks on a come before the first permission answer, so they must share one check.
  await Promise.all([tree.toggle(row("a")), tree.toggle(row("a")), tree.toggle(row("b")), tree.reveal("b/bob")]);
  expect(shown()).toEqual(["a", "b"]);
  expect(mayOpen).toHaveBeenCalledOnce();
});
