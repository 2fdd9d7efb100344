/** The drive's pages: their buttons, what is copied from them, and the document that somebody writes. */
const notice = document.getElementById("notice");
const sheet = document.querySelector("table.sheet");
const editor = document.querySelector("form#document");
const field = editor?.elements.namedItem("text");
const LOOKS_EVERY_MS = 2000;

const say = (text) => {
  if (notice) notice.textContent = text;
};

/** Nothing when it was refused or did not arrive: the page has said so. */
async function post(values) {
  const answer = await fetch(location.href, { method: "POST", body: new URLSearchParams(values) }).catch(
    () => undefined,
  );
  if (answer?.ok) return answer;
  say((await answer?.text()) || "没有成功，请重试。");
}

// Buttons

document.addEventListener("click", async (event) => {
  const button = event.target.closest("[data-do]");
  if (!button) return;
  const { card, ...what } = button.dataset;
  if (card && !copy("mvdriveCardUrl", card)) return say("复制失败");
  if (what.do === "remove" && !confirm(`删除“${what.name}”？`)) return;
  // Pressed by a key, a button is in no place: its own counts.
  const { left, bottom } = button.getBoundingClientRect();
  const place = event.detail
    ? [event.screenX, event.screenY]
    : [screenX + left, screenY + outerHeight - innerHeight + bottom];
  const values = new URLSearchParams({ ...what, x: place[0], y: place[1] });
  if (what.do === "share") values.set("level", document.getElementById("level").value);
  if (what.do === "mention") values.set("content", String(getSelection()).slice(0, 100));
  for (const { value } of document.querySelectorAll("input[name=document]:checked")) values.append("document", value);
  if ((await post(values)) && what.do === "remove") location.reload();
});

/** Pages cannot put types of their own on the clipboard otherwise. */
function copy(type, text) {
  let isCopied = false;
  const fill = (event) => {
    event.clipboardData.setData(type, text);
    event.preventDefault();
    isCopied = true;
  };
  const listening = new AbortController();
  // Without a selection there is nothing to copy, unless somebody says so.
  document.addEventListener("beforecopy", (event) => event.preventDefault(), listening);
  document.addEventListener("copy", fill, listening);
  document.execCommand("copy");
  listening.abort();
  return isCopied;
}

document.addEventListener("dragstart", (event) => {
  const { card } = event.target.closest?.("[data-card]")?.dataset ?? {};
  if (card) event.dataTransfer.setData("mvdriveDragCardUrl", card);
});

// Asking for a document

document.querySelector("form#asking")?.addEventListener("submit", async (event) => {
  event.preventDefault();
  if (await post({ do: "ask", reason: event.target.elements.namedItem("reason").value })) location.reload();
});

// Writing. What is not saved yet outlives the page.

const draft = `unsaved ${editor?.dataset.id}`;
const cells = (row) => [...row.querySelectorAll("input")].map(({ value }) => value.replace(/[\t\n]/g, " "));

function textNow() {
  if (!sheet) return field.value;
  const lines = [...sheet.rows].map((row) => cells(row).join("\t").replace(/\t+$/, ""));
  return lines.join("\n").replace(/\n+$/, "");
}

function fillIn(text) {
  if (!sheet) {
    field.value = text;
    return;
  }
  for (const [at, line] of text.split("\n").entries()) {
    const row = sheet.rows[at] ?? sheet.tBodies[0].appendChild(sheet.rows[0].cloneNode(true));
    const values = line.split("\t");
    for (const [column, input] of row.querySelectorAll("input").entries()) input.value = values[column] ?? "";
  }
}

const keepDraft = () =>
  localStorage.setItem(draft, JSON.stringify({ text: textNow(), version: editor.dataset.version }));

let isSaving = false;

async function save() {
  if (isSaving) return;
  isSaving = true;
  const text = textNow();
  const answer = await post({ do: "save", text, version: editor.dataset.version });
  isSaving = false;
  if (!answer) return;
  const { version, overtaken } = await answer.json();
  editor.dataset.version = version;
  // Somebody may have written on meanwhile.
  const isWhole = textNow() === text;
  if (isWhole) localStorage.removeItem(draft);
  else keepDraft();
  const others = [...new Set(overtaken.map(({ authorName }) => authorName))].join("、");
  say(others ? `已保存。${others}刚才保存的内容没有丢失，可在历史版本中查看。` : isWhole ? "已保存" : "");
}

if (field || sheet?.querySelector("input")) {
  const left = JSON.parse(localStorage.getItem(draft) ?? "null");
  if (left && left.text !== textNow()) {
    fillIn(left.text);
    editor.dataset.version = left.version;
    say("已恢复上次没有保存的内容");
  }
  editor.addEventListener("input", () => {
    say("");
    keepDraft();
  });
  editor.addEventListener("submit", (event) => {
    event.preventDefault();
    save();
  });
  addEventListener("keydown", (event) => {
    if (!(event.ctrlKey && event.key === "s")) return;
    event.preventDefault();
    save();
  });
}

// Discussions that were minimised meanwhile

const discussions = document.getElementById("discussions");

async function look() {
  const answer = await fetch(`/cgi-bin/doc/discussions?docid=${editor.dataset.id}`).catch(() => undefined);
  const news = answer?.ok ? await answer.text() : undefined;
  if (news !== undefined && news !== discussions.dataset.seen) {
    discussions.dataset.seen = news;
    discussions.innerHTML = news;
  }
  setTimeout(look, LOOKS_EVERY_MS);
}
if (discussions) look();
