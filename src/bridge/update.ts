/** A newer client that the organisation offers. */
export interface VersionData {
  hasNewVersion: boolean;
  /** Digits and dots. */
  version: string;
  /** 1: the update is required. 2 or absent: it is offered. */
  type?: number;
  title?: string;
  /** "↵" is a line break. */
  tips?: string;
  /** The address of the package, in either field. */
  url?: string;
  file_url?: string;
  fileId?: string;
  fileSize?: number | string;
  /** 1: people see the offer before the download begins. */
  pushType?: number;
  /** For this field and the next, absent counts as true. */
  isRedPoint?: boolean;
  isUpgradeDialog?: boolean;
  /** The checksum of the package, in hexadecimal digits. */
  sha256?: string;
}
