/**
 * An item that was copied in the drive, as it is stored on the clipboard. It contains only ids: whoever pastes it needs
 * access of their own.
 */
export interface DriveCard {
  documents: string[];
  files: string[];
}

const BEGINNING = "mvdrive:";

export const driveCardText = (card: DriveCard): string => BEGINNING + JSON.stringify(card);

export function driveCardIn(text: string): DriveCard | undefined {
  if (!text.startsWith(BEGINNING)) return undefined;
  try {
    const { documents = [], files = [] } = JSON.parse(text.slice(BEGINNING.length)) ?? {};
    const areIds = (given: unknown): given is string[] =>
      Array.isArray(given) && given.every((id) => typeof id === "string");
    return areIds(documents) && areIds(files) ? { documents, files } : undefined;
  } catch {
    return undefined;
  }
}

export interface PickedDocument {
  docId: string;
  /** 0: text, 1: sheet. */
  docType: number;
  docTitle: string;
  url: string;
  shareCode: string;
  creatorId?: number;
}

/** The content of a message that shares a document. */
export function documentCard(document: PickedDocument, description: string) {
  const { docId: documentId, docType: documentType, docTitle: title, url, shareCode, creatorId } = document;
  return {
    title,
    url,
    description,
    notaro: { title, documentId, documentType, creatorId, shareCode, docPlatformType: 0 },
  };
}
