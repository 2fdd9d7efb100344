import type { LoginTypeRecord, ThirdParty } from "../../bridge/signIn.ts";
import type { Reader } from "../data/database.ts";
import type { ServicePolicies } from "../setting/tables.ts";

/** Settings of the organisation that apply to everybody. */
export interface Policies extends ServicePolicies {
  agencyName: string;
  /** The company that runs the server. */
  home: string;
  inner: { ip: string; port: number };
  outer: { ip: string; port: number };
  loginType: LoginTypeRecord;
  /** The identity provider by which people can sign in. */
  thirdParty: ThirdParty;
  providerSecret: string;
  /** Seconds for which the code for a phone can be used. */
  loginCodeSeconds: number;
  helpUrl: string;
  updateUrl: string;
  hasStrictPasswords: boolean;

  /** Fields of the profile by number, and custom ones by name, that members cannot change themselves. */
  noEditDefaultFields: number[];
  noEditCustomFields: string[];
  customFields: { fieldId: string; name: string; fieldType: number; isExternalField: boolean }[];
  /** Records do not contain mobile numbers. Each person may look up this many a day. */
  holdsMobilesBack: boolean;
  mobilesADay: number;

  allowsCalls: boolean;
  allowsMeetings: boolean;
  allowsOutsideContacts: boolean;

  /** In bytes. 0: no limit. */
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
