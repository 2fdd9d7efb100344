/** What a person may do in a space. */
export type CaboraAuth = 0 /* unknown */ | 1 /* download */ | 2 /* edit */ | 3 /* manage */ | 4 /* look */ | 255;

export interface CaboraSpace {
  /** Its root folder goes by the same id. */
  spaceId: string;
  name: string;
  auth: CaboraAuth;
  /** Not 0 when it is pinned. */
  topTime: number;
  pos: number;
}

export interface CaboraItem {
  fileId: string;
  spaceId: string;
  fatherId: string;
  name: string;
  /** 1 is a folder. */
  fileType: number;
  updateUserName: string;
  /** These three are empty unless it is an online document. */
  docId: string;
  shareCode: string;
  docUrl: string;
}

export interface NotaroDocItem {
  docId: string;
  /** 0 text, 1 spreadsheet. */
  docType: number;
  docTitle: string;
  creatorId: number;
  creatorName?: string;
  /** Seconds. */
  openTimeStamp: number;
  shareCode: string;
  url: string;
}

export interface CaboraApplyInfo {
  fileId: string;
  name: string;
  /** With a title the person may ask for the file. */
  applyInitInfo: { iconUrl: string; title: string; description: string; btnText: string; applyReason: string };
  /** With tips they have asked already. */
  applyTipInfo: { navTitle: string; iconUrl: string; applyTips: string; applyDesc: string };
}
