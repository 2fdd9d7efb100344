import EmbedBlot from "quill/blots/embed";
import Quill from "quill/core";
import { readablizeBytes } from "../../../../common/fileSize.ts";
import { type EmbedData, type EmbedKind, type EmbedValue, embedKinds } from "../../../lib/content/content.ts";
import { isSheet } from "../../../lib/drive/messages.ts";
import { localPicture } from "../../../lib/localPicture.ts";
import { isFolderMsg } from "../../../lib/message/kinds.ts";
import { t } from "../../../lib/translator.ts";
import { charactersOf } from "./characters.ts";
import { recordOf } from "./embedRecords.ts";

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
  Notaro: "NOTARO-BLOT",
  Cabora: "CABORA-BLOT",
  needConfirm: "CONFIRM-BLOT",
};

const classOf = (kind: EmbedKind) => TAGS[kind].toLowerCase();

type Fields = DOMStringMap;

/** Registers everything that the text box can contain beside text. */
export function registerEmbeds(): void {
  for (const kind of embedKinds) Quill.register(`formats/${kind}`, blotOf(kind), true);
}

/**
 * All data of the embed is stored in attributes of its element, because undoing and moving create a new embed from
 * them.
 */
function blotOf(kind: EmbedKind) {
  return class extends EmbedBlot {
    static override blotName = kind;
    static override tagName = TAGS[kind];
    static override className = classOf(kind);

    static override create(value: EmbedValue): HTMLElement {
      const element = document.createElement(TAGS[kind]);
      element.className = classOf(kind);
      element.draggable = true;
      const { data, id, uuid } = value;
      Object.assign(element.dataset, data);
      if (id) element.id = id;
      if (uuid) element.setAttribute("uuid", uuid);
      // A click selects the whole embed, so that it can be copied, cut or replaced.
      const select = () => getSelection()?.selectAllChildren(element);
      element.addEventListener("click", select);
      element.addEventListener("mousedown", (event) => {
        if (event.button !== 2) return;
        event.preventDefault(); // otherwise the browser would select a word in the name
        element.closest<HTMLElement>("[role=textbox]")?.focus();
        if (!getSelection()?.containsNode(element)) select();
      });
      element.append(draw(kind, element.dataset));
      return element;
    }

    static override value(element: HTMLElement): EmbedValue {
      const [id, uuid] = [element.id, element.getAttribute("uuid")];
      return { data: { ...element.dataset }, ...(id && { id }), ...(uuid && { uuid }) };
    }

    /**
     * An input method writes into the invisible characters beside the element, and changes them with each letter. The
     * finished word is moved into the text at the first change that is handled. Another one would find nothing there,
     * and place the cursor before the word.
     */
    override update(mutations: MutationRecord[], context: Record<string, unknown>): void {
      super.update([...new Map(mutations.map((mutation) => [mutation.target, mutation])).values()], context);
    }
  };
}

/** The element of the embed to which an event's target belongs. */
export const embedElementAt = (target: EventTarget | null): HTMLElement | null =>
  target instanceof Element ? target.closest(Object.values(TAGS).join()) : null;

export function embedAt(target: EventTarget | null): { kind: EmbedKind; data: EmbedData } | undefined {
  const element = embedElementAt(target);
  const kind = embedKinds.find((kind) => TAGS[kind] === element?.tagName);
  return element && kind ? { kind, data: { ...element.dataset } } : undefined;
}

function draw(kind: EmbedKind, fields: Fields): HTMLElement {
  switch (kind) {
    case "atBlot":
      return element("span", "mention", `@${fields.name}`);
    case "image":
      return picture("picture", localPicture(fields.src), t("[图片]"));
    case "emotion":
      return picture("face", fields.src, fields.type === "emoji" ? (fields.value ?? "") : `[${fields.value}]`);
    case "emotionCustom":
      return picture("sticker", localPicture(fields.src), fields.alt ?? "");
    case "needConfirm":
      return element("span", "missing", t("[回执消息]"));
    default:
      return card(kind, fields);
  }
}

/** Shows the text instead when the picture cannot be loaded. */
function picture(className: string, source: string | undefined, words: string): HTMLElement {
  const image = element("img", className) as HTMLImageElement;
  image.alt = words;
  image.title = words;
  image.draggable = false;
  image.addEventListener("error", () => image.replaceWith(element("span", "missing", words)));
  image.src = source ?? "";
  return image;
}

/** The number of characters at the end of a file name that are always shown, because similar names differ there. */
const ENDING = 9;

/** Outlines on a grid of 24. */
const SIGNS: Partial<Record<EmbedKind, string>> = {
  Link: "M9 17H7A5 5 0 0 1 7 7h2M15 7h2a5 5 0 1 1 0 10h-2M8 12h8",
  location: "M20 10c0 6-8 12-8 12s-8-6-8-12a8 8 0 0 1 16 0ZM15 10a3 3 0 1 1-6 0 3 3 0 0 1 6 0Z",
  video: "M7 4l13 8-13 8Z",
  forward: "M21 15a2 2 0 0 1-2 2H7l-4 4V5a2 2 0 0 1 2-2h14a2 2 0 0 1 2 2ZM7 8h10M7 12h6",
};
const FOLDER = "M3 6a2 2 0 0 1 2-2h5l2 3h7a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2Z";
const PAPER = "M15 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V7ZM14 2v6h6";
const TEXT = `${PAPER}M8 13h8M8 17h8`;
const SHEET = `${PAPER}M8 12h8v6H8ZM8 15h8M12 12v6`;

function card(kind: EmbedKind, fields: Fields): HTMLElement {
  const { title = "", ext = "", size, desc } = fields;
  const record = recordOf(kind, fields);
  const isFolder = isFolderMsg(record);
  const isFile = kind === "file" || kind === "Cabora";
  const letters = charactersOf(title + ext);
  const end = isFile ? letters.splice(-ENDING).join("") : "";
  const name = element("span", "name");
  name.title = title + ext;
  name.append(element("span", "start", letters.join("")), element("span", "end", end));
  const about = record.fileSizeStr ?? (size === undefined ? desc || t("文档") : readablizeBytes(size));
  const type = element("span", "type");
  const ending = isFile && !isFolder && /\.(\w{1,4})$/.exec(title)?.[1];
  const outline = isFolder ? FOLDER : (SIGNS[kind] ?? (isSheet(fields.notaro) ? SHEET : TEXT));
  type.append(ending ? ending.toUpperCase() : sign(outline));
  const box = element("span", "card");
  box.append(name, element("span", "about", about), type);
  return box;
}

function sign(outline: string): SVGElement {
  const SVG = "http://www.w3.org/2000/svg";
  const [picture, path] = [document.createElementNS(SVG, "svg"), document.createElementNS(SVG, "path")];
  picture.setAttribute("viewBox", "0 0 24 24");
  path.setAttribute("d", outline);
  picture.append(path);
  return picture;
}

function element(tag: string, className: string, text = ""): HTMLElement {
  const made = document.createElement(tag);
  made.className = className;
  made.textContent = text;
  return made;
}
