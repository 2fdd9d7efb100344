/*
 * Copies and drags selected text as plain text. The browser would add its background, and pictures of emoji that other
 * programs cannot load.
 */

/** Marks text in which names replace emoji, so that our own text boxes can turn them into pictures again. */
const WITH_FACES = "application/x-kelvo-faces";

export const marksOfWords = (hasFaces: boolean): Record<string, string> => (hasFaces ? { [WITH_FACES]: "1" } : {});

export function putWords(data: DataTransfer, words: string, marks: Record<string, string>): void {
  data.clearData();
  data.setData("text/plain", words);
  for (const [type, mark] of Object.entries(marks)) data.setData(type, mark);
}

export const hasFaces = (data: DataTransfer | null): boolean => Boolean(data?.getData(WITH_FACES));

/**
 * Has to be called once in each page. Components with their own way of copying or dragging call `preventDefault` or are
 * `draggable`.
 */
export function passOnSelectedWords(): void {
  addEventListener("copy", (event) => {
    if (event.defaultPrevented || !event.clipboardData || !hasSelectedAt(event, FIELDS)) return;
    event.preventDefault();
    putSelected(event.clipboardData);
  });
  addEventListener("dragstart", (event) => {
    if (event.defaultPrevented || !event.dataTransfer || !hasSelectedAt(event, `${FIELDS}, ${WHOLE}`)) return;
    putSelected(event.dataTransfer);
  });
}

const FIELDS = "input, textarea, [contenteditable]";
/** Elements that are dragged themselves, not as text. */
const WHOLE = "[draggable=true], a[href]";

/**
 * Whether text outside of `others` is selected. If a selection is dragged, the event's target is a text node, and a
 * draggable element around it does not count.
 */
function hasSelectedAt({ target }: Event, others: string): boolean {
  const isOther =
    target instanceof Text ? target.parentElement?.closest(FIELDS) : (target as Element).closest?.(others);
  return getSelection()?.isCollapsed === false && !isOther;
}

/**
 * The browser leaves out pictures when it reads a selection, so the names of emoji are inserted beside them for that
 * moment.
 */
function putSelected(data: DataTransfer): void {
  const selection = getSelection()!;
  const faces = [...document.querySelectorAll<HTMLImageElement>('img[class^="message_item_emotion"][alt]')];
  const names = faces
    .filter((face) => selection.containsNode(face))
    .map((face) => {
      const name = new Text(face.alt);
      face.before(name);
      return name;
    });
  const words = String(selection);
  for (const name of names) name.remove();
  putWords(data, words, marksOfWords(names.length > 0));
}
