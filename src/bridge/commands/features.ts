import type { WatermarkScene } from "../../common/codes/organisation.ts";

export interface FeaturesCommands {
  /** An absent key reads as the empty text. */
  "features/getValue": { args: { key: string }; data: { value: string } };
  /** `value` is JSON text; the JSON text of the empty text removes the key. */
  "features/setValue": { args: { key: string; value: string }; data: void };
  "features/isOpenWaterMarkingScence": { args: { scene: WatermarkScene }; data: { result: boolean } };
  /** Tells its progress by the pushes "download/…". */
  "features/downloadUpdatePackage": { args: UpdatePackageRequest; data: { fileLocalPath: string } };
  "features/silentDownloadUpdatePackage": { args: UpdatePackageRequest; data: { fileLocalPath: string } };
  "features/switch": { args: { key: string }; data: { data: boolean | number | string } };
}

export interface UpdatePackageRequest {
  file_url: string;
  file_id: string;
  /** 0 when it is not known. */
  file_size: number;
  version: string;
  save_file_path: string;
}
