/*
 * Gives Quill one blot class for each embed kind, so that pictures, mentions, cards and the like
 * stand in the text as single elements. `create` writes an embed's value onto its element and has
 * `draw` build the visible part from there; `value` reads the same attributes back. Whatever is
 * not written to the element is therefore lost on the way through Quill. Kinds without a drawing
 * of their own become cards.
 */
import EmbedBlot from "quill/blots/embed";
import Quill from "quill/core";
import { type EmbedKind, type EmbedValue, embedKinds } from "../../../lib/content/content.ts";
import { localPicture } from "../../../lib/localPicture.ts";
import { readablizeBytes } from "../../../lib/message/fileTexts.ts";
import { t } from "../../../lib/translator.ts";

const TAGS: Record<EmbedKind, string> = {
  image: "IMG-BLOT",
  file: "FILE-BLOT",
  Link: "LINK-BLOT",
  emotion: "EMOJI-BLOT",
  atBlot: "AT-BLOT",
  location: "LOCATION-BLOT",
  video: "VIDEO-BLOT",
  emotionCustom: "CUSTOM-EMOTION-BLOT",
  forward: "FORWARD-BLOT",
};

const classOf = (kind: EmbedKind) => TAGS[kind].toLowerCase();

type Fields = DOMStringMap;

/** Tells the text box what can stand in it beside text. */
export function registerEmbeds(): void {
  // `true` lets a later call replace the blots without a warning from Quill. `createBox` calls
  // this before it makes its editor, which needs the formats by then.
  for (const kind of embedKinds) Quill.register(`formats/${kind}`, blotOf(kind), true);
}

/** The element carries all that the embed knows: undoing and moving make it anew from there. */
function blotOf(kind: EmbedKind) {
  return class extends EmbedBlot {
    static override blotName = kind;
    static override tagName = TAGS[kind];
    static override className = classOf(kind);

    static override create(value: EmbedValue): HTMLElement {
      const element = document.createElement(TAGS[kind]);
      element.className = classOf(kind);
      const { data, id, uuid } = value;
      // A dataset holds strings only, so a number such as 120 comes back from `value` as "120".
      Object.assign(element.dataset, data);
      if (id) element.id = id;
      if (uuid) element.setAttribute("uuid", uuid);
      element.append(draw(kind, element.dataset));
      return element;
    }

    static override value(element: HTMLElement): EmbedValue {
      const [id, uuid] = [element.id, element.getAttribute("uuid")];
      // An absent id or uuid is left out altogether, so the value has the same keys as the one
      // given to `create`.
      return { data: { ...element.dataset }, ...(id && { id }), ...(uuid && { uuid }) };
    }
  };
}

function draw(kind: EmbedKind, fields: Fields): HTMLElement {
  switch (kind) {
    case "atBlot":
      return element("span", "mention", `@${fields.name}`);
    case "image":
      return picture("picture", localPicture(fields.url), t("[图片]"));
    case "emotion":
      return picture("face", fields.src, fields.type === "emoji" ? (fields.value ?? "") : `[${fields.value}]`);
    case "emotionCustom":
      return picture("sticker", localPicture(fields.src), fields.alt ?? "");
    default:
      return card(fields);
  }
}

/** What cannot be shown is still worth reading. */
function picture(className: string, source: string | undefined, words: string): HTMLElement {
  const image = element("img", className) as HTMLImageElement;
  image.alt = words;
  image.title = words;
  image.draggable = false;
  // Listens before `src` starts the loading. On failure the words take the place of the image.
  image.addEventListener("error", () => image.replaceWith(element("span", "missing", words)));
  image.src = source ?? "";
  return image;
}

/**
 * Characters kept apart as the end of a name: "holiday-plan.pdf" becomes "holiday" and
 * "-plan.pdf". With nine characters or fewer the start is empty.
 */
const ENDING = 9;

function card({ title = "", ext = "", size, desc }: Fields): HTMLElement {
  const box = element("span", "card");
  const whole = title + ext;
  const name = element("span", "name");
  name.title = whole;
  // Names of files differ at their ends.
  name.append(element("span", "start", whole.slice(0, -ENDING)), element("span", "end", whole.slice(-ENDING)));
  // Compared with undefined, so that an empty file with size "0" still shows its size and not its
  // description.
  const about = size === undefined ? desc || t("文档") : readablizeBytes(size);
  box.append(name, element("span", "about", about), element("span", "type", extensionOf(title)));
  return box;
}

/**
 * One to four word characters behind the last dot count: "notes.tar.gz" gives "GZ", while
 * "film.torrent" gives nothing.
 */
function extensionOf(name: string): string {
  return /\.(\w{1,4})$/.exec(name)?.[1]?.toUpperCase() ?? "";
}

function element(tag: string, className: string, text = ""): HTMLElement {
  const made = document.createElement(tag);
  made.className = className;
  made.textContent = text;
  return made;
}
