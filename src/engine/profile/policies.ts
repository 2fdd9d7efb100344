import type { LoginTypeRecord, ThirdParty } from "../../bridge/signIn.ts";
import type { Reader } from "../data/database.ts";
import type { ServicePolicies } from "../setting/tables.ts";

/** What the organisation has decided for everybody. */
export interface Policies extends ServicePolicies {
  agencyName: string;
  /** The company that runs the server. */
  home: string;
  inner: { ip: string; port: number };
  outer: { ip: string; port: number };
  loginType: LoginTypeRecord;
  /** Another company that tells who somebody is. */
  thirdParty: ThirdParty;
  providerSecret: string;
  /** How long a code to be scanned can be used. */
  loginCodeSeconds: number;
  helpUrl: string;
  updateUrl: string;
  hasStrictPasswords: boolean;

  /** Fields of the profile by number, and custom ones by name, that members cannot change themselves. */
  noEditDefaultFields: number[];
  noEditCustomFields: string[];
  customFields: { fieldId: string; name: string; fieldType: number; isExternalField: boolean }[];
  /** Records leave the mobile numbers out; each person may look up this many a day. */
  holdsMobilesBack: boolean;
  mobilesADay: number;

  allowsCalls: boolean;
  allowsMeetings: boolean;
  allowsOutsideContacts: boolean;

  /** Bytes; 0 is no limit of our own. */
  maxTransferFileSize: number;
  urlProtocolWhitelist: string[];
  isOpenContactWatermark: boolean;
  IsOpenRoomWaterMark: boolean;
  isOpenImageWatermark: boolean;
  isOpenCalendarWatermark: boolean;
  customWaterMarkingWording: string;
  waterMarkDisplayFields: number[];
  waterMarkDisplayField_ids: string[];
  chatTitleInfo: {
    isShowMobile: boolean;
    isShowTel: boolean;
    isShowEmail: boolean;
    isShowParty: boolean;
    isShowDuty: boolean;
  };
  /** Seconds without input after which somebody counts as away. */
  awayAfter: number;
}

export function policy<Name extends keyof Policies>(organisation: Reader, name: Name): Policies[Name] {
  const stored = organisation.row<{ value: string }>`SELECT value FROM policies WHERE key = ${name}`;
  if (!stored) throw new Error(`The organisation has no ${name}`);
  return JSON.parse(stored.value);
}
