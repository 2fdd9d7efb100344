import type { WatermarkScene } from "../../common/codes/organisation.ts";

export interface FeaturesCommands {
  /** The value of an absent key is the empty text. */
  "features/getValue": { args: { key: string }; data: { value: string } };
  /** `value` is JSON. To delete a key, set it to `'""'`. */
  "features/setValue": { args: { key: string; value: string }; data: void };
  /** Mode 1 reads, mode 0 writes. Both answer the current value. */
  "features/redPointConfig": {
    args: { mode: 1; redPointType: RedPointType } | { mode: 0; redPointType: RedPointType; show: boolean };
    data: { show: boolean };
  };
  "features/isOpenWaterMarkingScence": { args: { scene: WatermarkScene }; data: { result: boolean } };
  /** Reports its progress by the pushes "download/…". */
  "features/downloadUpdatePackage": { args: UpdatePackageRequest; data: { fileLocalPath: string } };
  "features/silentDownloadUpdatePackage": { args: UpdatePackageRequest; data: { fileLocalPath: string } };
  "features/switch": { args: { key: string }; data: { data: boolean | number | string } };
}

/** The dots that lead to an update: 0 on the frame's menu button, 1 on its entry "about", 2 in that window. */
export type RedPointType = 0 | 1 | 2;

export interface UpdatePackageRequest {
  file_url: string;
  file_id: string;
  /** 0 when the size is not known. */
  file_size: number;
  version: string;
  save_file_path: string;
}
