/** Scripts of the drive's pages: buttons, copying, and editing a document. */
import { isThere, read, send } from "./site.js";

const notice = document.getElementById("notice");
const editor = document.querySelector("form#document");
/** Only there for people who may write. */
const title = document.getElementById("title");
const LOOKS_EVERY_MS = 2000;
const SHORTEST_REST_MS = 100;
/** Text that has waited so long for an answer may be lost with the page. */
const IN_DANGER_AFTER_MS = 2000;

const { access, words } = document.querySelector("script[data-access]").dataset;
const texts = JSON.parse(words);

/** Texts in the language of the page. */
const t = (text, values = {}) => texts[text].replace(/\{(\w+)\}/g, (_, name) => values[name]);

/** `about` says how long the text holds: until something succeeds, or until the next saving. Others go with a letter. */
function say(text, about = "") {
  if (!notice) return;
  notice.textContent = text;
  notice.dataset.about = about;
}

/** Resolves with undefined if the request was refused, after the page has said so. */
const post = async (values) => heed((await isThere()) ? await send(values) : undefined);

function heed(answer) {
  if (answer?.isDone) {
    if (notice?.dataset.about === "failure") say("");
    return answer;
  }
  say(answer?.text || t("没有成功，请重试。"), "failure");
}

// Buttons

/** What leads others to the document. They should find there what its writer sees. */
const PASSES_ON = ["send", "mention", "copied"];

document.addEventListener("click", async (event) => {
  const button = event.target.closest("[data-do]");
  if (!button) return;
  const { card, ...what } = button.dataset;
  if (card && !copy("mvdriveCardUrl", card)) return say(t("复制失败"));
  const question = { remove: t("删除“{a}”？", { a: what.name }), forget: t("放弃没有保存的内容？") }[what.do];
  if (question && !confirm(question)) return;
  // A click by a key has no position, so the place of the button is used. It may be scrolled out of sight.
  const { left, bottom } = button.getBoundingClientRect();
  const place = event.detail
    ? [event.screenX, event.screenY]
    : [screenX + left, screenY + outerHeight - innerHeight + Math.max(0, bottom)];
  const values = new URLSearchParams({ ...what, x: place[0], y: place[1] });
  if (what.do === "share") values.set("level", document.getElementById("level").value);
  if (what.do === "mention") values.set("content", String(getSelection()).slice(0, 100));
  for (const { value } of document.querySelectorAll("input[name=document]:checked")) values.append("document", value);
  if (what.do === "forget") for (const pair of Object.entries(written("forget", ""))) values.set(...pair);
  if (PASSES_ON.includes(what.do) && !(await saveChanges())) return;
  if (!(await post(values))) return;
  if (what.do === "remove") button.closest("li").remove();
  if (what.do === "forget") reload();
});

// The client's own buttons above a document pass it on too.
if (editor) {
  const client = window.MivoraJSBridge;
  client?.on("menu:share:appmessage", () => document.querySelector("[data-do=send]").click());
  client?.on("menu:copy:address", () => saveChanges());
}

/** The only way in which a page can put its own data types on the clipboard. */
function copy(type, text) {
  let isCopied = false;
  const fill = (event) => {
    event.clipboardData.setData(type, text);
    event.preventDefault();
    isCopied = true;
  };
  const listening = new AbortController();
  // Without a selection, browsers only copy if this event is cancelled.
  document.addEventListener("beforecopy", (event) => event.preventDefault(), listening);
  document.addEventListener("copy", fill, listening);
  document.execCommand("copy");
  listening.abort();
  return isCopied;
}

// Dragging across the name of a document selects in it. Beside the name, its heading can be dragged into a chat.
document.addEventListener("pointerdown", ({ target }) => {
  const heading = target.closest?.("h1[data-card]");
  if (heading) heading.draggable = !target.closest("input");
});

document.addEventListener("dragstart", (event) => {
  const { card } = event.target.closest?.("[data-card]")?.dataset ?? {};
  if (!card) return;
  event.dataTransfer.setData("mvdriveDragCardUrl", card);
  saveChanges();
});

// Asking for a document

const asking = document.querySelector("form#asking");
const reason = asking?.elements.namedItem("reason");

/** What somebody has written there is still there when the page loads itself anew. */
function reload() {
  const { value, defaultValue } = reason ?? {};
  if (value !== defaultValue) history.replaceState({ value, hasKeys: document.activeElement === reason }, "");
  location.reload();
}

if (reason && history.state) {
  const { value, hasKeys } = history.state;
  reason.value = value;
  if (reason.closest("details")) reason.closest("details").open = true;
  if (hasKeys) reason.focus();
}
history.replaceState(null, "");
// Whoever comes to the suggested reason by Tab writes on behind it.
reason?.setSelectionRange(reason.textLength, reason.textLength);
asking?.addEventListener("submit", async (event) => {
  event.preventDefault();
  if (await post({ do: "ask", reason: reason.value })) location.reload();
});

// Editing. Unsaved changes are kept on the site, so they are still there when the page was closed.

/** Both are replaced when the page shows a newer version. */
const sheetNow = () => document.querySelector("table.sheet");
const fieldNow = () => editor.elements.namedItem("text");

const cells = (row) => [...row.querySelectorAll("input")];

/** `kind`: "defaultValue" for the text with which the page has come. */
function textNow(kind = "value") {
  const sheet = sheetNow();
  if (!sheet) return fieldNow()[kind];
  const textIn = (cell) => cell[kind].replace(/[\t\n]/g, " ");
  const lines = [...sheet.rows].map((row) => cells(row).map(textIn).join("\t").replace(/\t+$/, ""));
  return lines.join("\n").replace(/\n+$/, "");
}

/** Keeps an empty row and an empty column at the end. */
function grow(sheet) {
  const last = sheet.rows[sheet.rows.length - 1];
  const added = [];
  if (cells(last).some(({ value }) => value)) added.push(last.parentNode.appendChild(last.cloneNode(true)));
  if ([...sheet.rows].some((row) => cells(row).at(-1).value)) {
    for (const row of sheet.rows) added.push(row.appendChild(row.lastElementChild.cloneNode(true)));
  }
  for (const input of added.flatMap((part) => [...part.querySelectorAll("input")])) {
    const [a, b] = [input.closest("tr").rowIndex + 1, input.closest("td").cellIndex + 1];
    input.value = "";
    input.setAttribute("value", "");
    input.setAttribute("aria-label", t("第{a}行第{b}列", { a, b }));
  }
}

/**
 * The same document may be open in several pages. Each keeps its unsaved text for itself, and ends the one from which it
 * goes on.
 */
const newLine = (from = "") => ({ page: crypto.randomUUID(), step: 0, from });
let line = newLine(editor?.dataset.kept);
/** Names the unsaved text here that the site has. */
let mark = line.from;
/** Names the one of another page that was there when this one was saved. It does not take the place of what was saved. */
let markElsewhere = "";

/** The text of the version that the page shows. Undefined while it shows text that was restored. */
let savedText = title && !mark ? textNow("defaultValue") : undefined;
const isChanged = () => Boolean(title) && textNow() !== savedText;

let turn = Promise.resolve();
/** Runs requests one after the other, so that an older text never arrives last. */
function inTurn(act) {
  turn = turn.then(act);
  return turn;
}

function written(what, text) {
  const { page, from } = line;
  return { do: what, text, version: editor.dataset.version, page, step: String(++line.step), from };
}

/** Since the person has come to this window. */
let hasWrittenHere = false;
let isKept = true;
let isKeeping = false;
/** The time from which on there has been text that is nowhere but in this page. 0: it could not be kept. */
let aloneSince;

function nowKept(isWhole) {
  isKept = isWhole;
  aloneSince = isWhole ? undefined : performance.now();
}

async function keepNow() {
  if (isKept) return;
  const isSent = await isThere();
  // It was sent meanwhile, because the page is being left.
  if (isKept) return;
  isKept = true;
  const values = written("keep", textNow());
  const answer = isSent && (await send(values));
  // The site says why it refuses. One that is not there now may be back soon.
  if (answer && heed(answer)) {
    mark = `${values.page} ${values.step}`;
    return nowKept(isKept);
  }
  isKept = false;
  aloneSince = 0;
}

async function keep() {
  isKept = false;
  aloneSince ??= performance.now();
  if (isKeeping) return;
  isKeeping = true;
  while (!isKept) {
    const began = performance.now();
    await inTurn(keepNow);
    const leastRest = aloneSince === 0 ? LOOKS_EVERY_MS : SHORTEST_REST_MS;
    // Waits longer after slow requests, so that typing stays fluent with long texts.
    const rest = Math.max(leastRest, 2 * (performance.now() - began));
    await new Promise((resolve) => setTimeout(resolve, rest));
  }
  isKeeping = false;
}

/** Replaces a part of the page. A list that is open stays so. */
function renew(part, markup) {
  const isOpen = part.querySelector("details")?.open;
  part.innerHTML = markup;
  if (isOpen) part.querySelector("details").open = true;
}

function show({ version, parts }, text) {
  editor.dataset.version = version;
  savedText = text;
  for (const [id, markup] of Object.entries(parts)) renew(document.getElementById(id), markup);
}

let saving;

/** Resolves with whether the text was saved. */
function save() {
  const text = textNow();
  // The button was pressed twice.
  if (text === saving?.text) return saving.isDone;
  // The site may be slow to answer what was sent before.
  say(t("正在保存…"));
  const isDone = inTurn(async () => {
    const answer = await post(written("save", text));
    if (saving?.isDone === isDone) saving = undefined;
    if (!answer) return false;
    const { overtaken, elsewhere, ...saved } = JSON.parse(answer.text);
    markElsewhere = elsewhere;
    show(saved, text);
    // The person may have typed more meanwhile.
    const isWhole = textNow() === text;
    nowKept(isWhole);
    if (!isWhole) keep();
    const others = [...new Set(overtaken.map(({ authorName }) => authorName))].join(t("、"));
    const kept = others && t("已保存。{a}刚才保存的内容没有丢失，可在历史版本中查看。", { a: others });
    if (kept) say(kept, "colleague");
    else say(isWhole ? t("已保存") : "");
    return true;
  });
  saving = { text, isDone };
  return isDone;
}

const saveChanges = async () => !isChanged() || save();

let isNamed = true;

async function nameNow() {
  if (isNamed) return;
  const isSent = await isThere();
  if (isNamed) return;
  isNamed = true;
  if (!heed(isSent ? await send({ do: "name", title: title.value }) : undefined)) isNamed = false;
}

if (title) {
  title.addEventListener("input", ({ isComposing }) => {
    isNamed = false;
    document.title = title.value;
    // Colleagues would read the letters from which an input method makes the name.
    if (!isComposing) inTurn(nameNow);
  });
  title.addEventListener("compositionend", () => inTurn(nameNow));
  editor.addEventListener("input", () => {
    hasWrittenHere = true;
    // Whoever goes on writing at once has not read what a colleague has done.
    if (notice.dataset.about !== "colleague") say("");
    const sheet = sheetNow();
    if (sheet) grow(sheet);
    keep();
  });
  addEventListener("blur", () => {
    hasWrittenHere = false;
  });
  // The person may have written before this script was there.
  if (title.value !== title.defaultValue) title.dispatchEvent(new InputEvent("input"));
  if (textNow() !== textNow("defaultValue")) editor.dispatchEvent(new InputEvent("input"));
  // Browsers would save the document.
  editor.addEventListener("keydown", (event) => {
    const cell = event.target.closest("td");
    if (event.key !== "Enter" || event.isComposing || !cell) return;
    event.preventDefault();
    const below = sheetNow().rows[cell.parentNode.rowIndex + 1]?.cells[cell.cellIndex].firstElementChild;
    below?.focus();
    below?.select(); // as Tab does: what is typed next takes the place of what was there
  });
  addEventListener("beforeunload", (event) => {
    if (aloneSince === 0 || performance.now() - aloneSince > IN_DANGER_AFTER_MS) event.preventDefault();
  });
  addEventListener("pagehide", () => {
    // A request that is on its way may be cut off.
    if (aloneSince !== undefined) isKept = false;
    nameNow();
    keepNow();
  });
  editor.addEventListener("submit", (event) => {
    event.preventDefault();
    save();
  });
  addEventListener("keydown", (event) => {
    if (!(event.ctrlKey && event.key.toLowerCase() === "s")) return;
    event.preventDefault();
    save();
  });
}

// Things that change while the page is open: rights, what colleagues save, names, and minimised discussions.

/** Whoever selects text would lose the selection. */
const isSelecting = () => String(getSelection()) !== "";
const isUntouched = () => Boolean(editor) && !saving && !isChanged() && !isSelecting();
/** Whether the person may have written in another page of the document, and nothing here since. */
const isBack = () =>
  Boolean(title) && !document.hidden && !hasWrittenHere && !saving && aloneSince === undefined && !isSelecting();
const markShown = () => (isChanged() ? mark : markElsewhere);

/**
 * Shows a newer version, and says so if its writer had not read the one that was here. The cursor stays between the same
 * letters, the field as it was scrolled and sized.
 */
function follow({ overtaker, ...newer }) {
  const focused = document.activeElement;
  const { value: former, selectionStart, selectionEnd } = focused;
  const { scrollTop, style } = fieldNow() ?? {};
  show(newer);
  if (title) savedText = newer.kept ? undefined : textNow();
  if (overtaker)
    say(t("{a}保存时没有看到这里原来的内容。它没有丢失，可在历史版本中查看。", { a: overtaker }), "colleague");
  const letter = fieldNow();
  if (letter) {
    letter.style.height = style.height;
    letter.scrollTop = scrollTop;
  }
  if (focused.isConnected) return;
  const field = editor.querySelector(`[aria-label="${CSS.escape(focused.ariaLabel)}"]`);
  if (!field) return;
  const { value } = field;
  const placeOf = (at) => (value.startsWith(former.slice(0, at)) ? at : Math.max(0, at + value.length - former.length));
  field.focus({ preventScroll: true });
  field.setSelectionRange(placeOf(selectionStart), placeOf(selectionEnd));
}

const heading = document.querySelector("h1[data-card]");
const nameShown = () => title?.value ?? heading?.textContent;

/** Shows the name that a colleague has given the document. */
function rename(name) {
  document.title = name;
  if (title) title.value = name;
  else heading.textContent = name;
}

const discussions = document.getElementById("discussions");

const entries = document.getElementById("entries");
const IN_USE_MS = 1000;
/** When somebody has last pointed at something in the folder: it does not move away under their next click. */
let pointed = -IN_USE_MS;
for (const type of ["pointermove", "pointerdown"]) {
  entries?.addEventListener(type, () => {
    pointed = performance.now();
  });
}

/** Shows what is listed by now. Rows that have not changed stay as they are, with the focus, ticks and selected text. */
function list(markup) {
  const { content } = Object.assign(document.createElement("template"), { innerHTML: markup });
  const newer = content.firstElementChild;
  entries.dataset.seen = newer.dataset.seen;
  const rows = [...newer.children];
  const listed = new Set(rows.map((row) => row.outerHTML));
  for (const row of [...entries.children]) if (!listed.has(row.outerHTML)) row.remove();
  const kept = new Map([...entries.children].map((row) => [row.outerHTML, row]));
  rows.forEach((row, at) => {
    const there = entries.children[at];
    if (there?.outerHTML !== row.outerHTML) entries.insertBefore(kept.get(row.outerHTML) ?? row, there ?? null);
  });
  while (entries.children.length > rows.length) entries.lastElementChild.remove();
}

async function look() {
  // A name that is still on its way would be taken back.
  await turn;
  const formerName = nameShown();
  const address = new URL(`/cgi-bin/disk/state${location.search}`, location.href);
  const shown = editor?.dataset.version;
  if (isUntouched()) address.searchParams.set("has", shown);
  const markAsked = markShown();
  if (isBack()) address.searchParams.set("kept", markAsked);
  if (entries) address.searchParams.set("seen", entries.dataset.seen);
  const answer = await read(address);
  const now = answer?.isDone && JSON.parse(answer.text);
  if (now && now.access !== access) {
    await inTurn(keepNow);
    if (isKept) return reload();
  } else if (now?.written && isBack() && markAsked === markShown()) {
    mark = now.written.kept;
    markElsewhere = "";
    line = newLine(mark);
    say("");
    follow(now.written);
  } else if (now?.newer && isUntouched() && shown === editor.dataset.version) follow(now.newer);
  const isNaming = !isNamed || document.activeElement === title || nameShown() !== formerName;
  if (heading && now?.name && now.name !== formerName && !isNaming) rename(now.name);
  if (now?.entries && performance.now() - pointed > IN_USE_MS) list(now.entries);
  if (now && discussions && now.discussions !== discussions.dataset.seen) {
    discussions.dataset.seen = now.discussions;
    discussions.innerHTML = now.discussions;
  }
}

const lookOn = () => look().then(() => setTimeout(lookOn, LOOKS_EVERY_MS));
lookOn();
// Browsers slow down timers in hidden pages, so this looks again when the page is visible.
document.addEventListener("visibilitychange", look);
addEventListener("focus", look);
