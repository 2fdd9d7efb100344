/*
 * Words that somebody has selected in our pages. Other programs get them as plain text: the browser would add the ground
 * on which they stand, and pictures of faces that only we can load.
 */

/** Beside words in which faces stand by their names. Our own text boxes make faces of them again. */
const WITH_FACES = "application/x-kelvo-faces";

export function putWords(data: DataTransfer, words: string, hasFaces: boolean): void {
  data.clearData();
  data.setData("text/plain", words);
  if (hasFaces) data.setData(WITH_FACES, "1");
}

export const hasFaces = (data: DataTransfer | null): boolean => Boolean(data?.getData(WITH_FACES));

/** Once for a page. Whatever copies or drags in another way prevents the default, or names what is dragged. */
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
/** Dragged as they are. */
const WHOLE = "[draggable=true], a[href]";

/** Selected words are dragged by their text, which is no element: then it is not what stands around them that moves. */
function hasSelectedAt({ target }: Event, others: string): boolean {
  const isOther =
    target instanceof Text ? target.parentElement?.closest(FIELDS) : (target as Element).closest?.(others);
  return getSelection()?.isCollapsed === false && !isOther;
}

/** The browser leaves out pictures when it reads a selection, so their names stand beside them meanwhile. */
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
  putWords(data, words, names.length > 0);
}
