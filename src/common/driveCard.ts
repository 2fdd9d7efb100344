/** What is copied in the drive lies on the clipboard as this text. Only ids: whoever pastes it needs a right of their own. */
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
  /** 0 a text, 1 a sheet */
  docType: number;
  docTitle: string;
  url: string;
  shareCode: string;
  creatorId?: number;
}

/** What a message carries of a document. */
export function documentCard(document: PickedDocument, description: string) {
  const { docId: documentId, docType: documentType, docTitle: title, url, shareCode, creatorId } = document;
  return {
    title,
    url,
    description,
    notaro: { title, documentId, documentType, creatorId, shareCode, docPlatformType: 0 },
  };
}
