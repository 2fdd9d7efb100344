import type { MessageRestrictions, RestrictionRules, TabApp, WebWorkbench } from "../../bridge/commands/setting.ts";
import type { TestEnvironment } from "../../bridge/commands/utils.ts";
import type { VersionData } from "../../bridge/update.ts";
import type { Version, Writer } from "../data/database.ts";

export interface ServicePolicies {
  tabApp: TabApp;
  webWorkbench: WebWorkbench;
  /** 0: no restriction. 1: clients are in the outer network. Other values: in the inner one. */
  netStatus: number;
  restrictions: MessageRestrictions;
  update: Omit<VersionData, "hasNewVersion"> | null;
  /** The address of a map service's pictures, with {zoom}, {x} and {y}. Empty: places show no map. */
  mapPictures: string;
  testEnvironments: TestEnvironment[];
  /** Port of the organisation's web sites on this machine. */
  sitesPort: number;
  /** The port before that one. Pages that are open and addresses that people have kept may still name it. */
  formerSitesPort: number;
  sitesSecret: string;
}

const unrestricted: RestrictionRules = {
  restrictedVideo: false,
  restrictedImage: false,
  restrictedVoice: false,
  restrictedAllFile: false,
  restrictedFileType: [],
  clickTips: "",
};

const policies: Pick<ServicePolicies, "tabApp" | "webWorkbench" | "netStatus" | "restrictions" | "update"> = {
  tabApp: {
    show: false,
    appId: "",
    content_url: "",
    tab_title: "",
    isCustomSetting: false,
    select_icon: "",
    default_icon: "",
  },
  webWorkbench: { appId: "", content_url: "" },
  netStatus: 0,
  restrictions: { in2out: unrestricted, out2in: unrestricted },
  update: null,
};

export const useTable: Version = {
  tables: `
    CREATE TABLE uses (
      day TEXT NOT NULL, kind TEXT NOT NULL, count INTEGER NOT NULL, PRIMARY KEY (day, kind)
    ) STRICT, WITHOUT ROWID;`,
  fill(organisation) {
    for (const [key, value] of Object.entries(policies)) {
      organisation.run`INSERT INTO policies (key, value) VALUES (${key}, ${JSON.stringify(value)})`;
    }
  },
};

export function addMapService(organisation: Writer): void {
  organisation.run`INSERT INTO policies (key, value) VALUES ('mapPictures', '""')`;
}

const testEnvironments: TestEnvironment[] = [
  { dockerId: "test-1", name: "测试环境一", desc: "每晚更新" },
  { dockerId: "test-2", name: "Preview", desc: "下一版本" },
];

export function addTestEnvironments(organisation: Writer): void {
  organisation.run`INSERT INTO policies (key, value) VALUES ('testEnvironments', ${JSON.stringify(testEnvironments)})`;
}
