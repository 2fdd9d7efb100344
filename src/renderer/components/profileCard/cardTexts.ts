import type { CustomField, DepartmentChain, UserRecord } from "../../../bridge/people.ts";
import { UserProfileFromType } from "../../../common/codes/user.ts";
import { isValidHttpUrl } from "../../../common/urlHelper.ts";
import { limitName } from "../../lib/conversation/userNames.ts";
import type { VisibleFields } from "./visibleFields.ts";

type Person = Partial<UserRecord>;

/** Whether the real name is masked, as for strangers who were found by their number. */
export function hasMaskedName({ realName, isStranger }: Person, isFrom = 0): boolean {
  return (isFrom & UserProfileFromType.addNewExternal) !== 0 && Boolean(realName) && isStranger === true;
}

/** The name of a person for views of other companies. */
export function outsideName(person: Person, isFrom?: number): string {
  if (hasMaskedName(person, isFrom)) return limitName(person);
  const { remarkName, name = "", realName, saasRealName, isExternal } = person;
  const names = isExternal ? [remarkName, saasRealName, realName, name] : [remarkName, name, saasRealName, realName];
  const first = names.find(Boolean) ?? "";
  return isExternal && first.includes("*") ? name : first;
}

/** The person's own position, otherwise those in the departments. */
export function positionOf(person: Person, { isOutside, isOwn }: Pick<VisibleFields, "isOutside" | "isOwn">): string {
  const { position = "", externJob, allDepartmentInfo = [] } = person;
  const places = allDepartmentInfo.flatMap(({ departmentIdInfoArray }) => departmentIdInfoArray);
  if (!isOutside) return position || [...new Set(places.map(({ job }) => job).filter(Boolean))].join("、");
  const mainJob = isOwn ? places.find(({ is_main_department }) => is_main_department)?.job : "";
  return externJob || mainJob || position;
}

export interface FieldRow {
  label: string;
  value: string;
  /** The address of a web page. */
  url?: string;
  /** The value was proved, and gets the sign for that. */
  isVerified?: boolean;
}

/** Fields that the organisation has added. Each is for colleagues or for people outside. */
export function customRows(
  fields: readonly CustomField[] = [],
  { isOutside, isOwn }: Pick<VisibleFields, "isOutside" | "isOwn">,
): FieldRow[] {
  const once = new Map(fields.toReversed().map((field) => [field.fieldId, field]));
  return fields
    .filter((field) => once.get(field.fieldId) === field)
    .filter(({ isExternalField }) => (isExternalField ? isOutside : !(isOutside && isOwn)))
    .map(({ name, fieldType, value, urlInfo }) =>
      fieldType === 1 ? { label: name, value: urlInfo.name || urlInfo.url, url: urlInfo.url } : { label: name, value },
    )
    .filter(({ label, value, url }) => label && value && url !== "")
    .map(({ url, ...row }) => (url && isValidHttpUrl(url) ? { ...row, url } : row));
}

export interface DepartmentRow {
  name: string;
  job: string;
  chain: DepartmentChain;
}

/** Only the first row has a label. */
export function departmentRows(chains: readonly DepartmentChain[] = [], hasJobs: boolean): DepartmentRow[] {
  return chains
    .filter(({ departmentChain }) => departmentChain)
    .map((chain) => ({
      name: chain.departmentChainDesc,
      job: (hasJobs && chain.departmentIdInfoArray.at(-1)?.job) || "",
      chain,
    }));
}

/** Everything is encoded, so that the address cannot add recipients or a text. */
export function mailLink(address: string): string {
  return `mailto:${encodeURIComponent(address).replace("%40", "@")}`;
}
