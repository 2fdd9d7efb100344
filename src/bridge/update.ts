/** A newer client that the organisation offers. */
export interface VersionData {
  hasNewVersion: boolean;
  /** Digits and dots. */
  version: string;
  /** 1: nobody goes on without it. Absent counts as 2, an offer. */
  type?: number;
  title?: string;
  /** "↵" is a line break. */
  tips?: string;
  /** Where the package is; either field. */
  url?: string;
  file_url?: string;
  fileId?: string;
  fileSize?: number | string;
  /** 1: the offer is shown before anything is downloaded. */
  pushType?: number;
  /** Absent counts as true, here and below. */
  isRedPoint?: boolean;
  isUpgradeDialog?: boolean;
  /** Of the package, in hexadecimal digits. */
  sha256?: string;
}
