/*
 * Checks the texts on a card with small made-up records: names and positions for views inside and
 * outside, department rows, additional fields and the mail link. The helpers `chain` and `field`
 * fill in what a case does not care about.
 */
import { expect, test } from "vitest";
import type { CustomField, DepartmentChain, UserRecord } from "../../../bridge/people.ts";
import { UserProfileFromType } from "../../../common/codes/user.ts";
import { customRows, departmentRows, mailLink, outsideName, positionOf } from "./cardTexts.ts";

const { addNewExternal, normal } = UserProfileFromType;

// The order of names depends on `isExternal`: the real name comes first for outsiders, the plain
// name for colleagues. A real name with an asterisk gives way to the plain name.
test.each<[string, Partial<UserRecord>, number, string]>([
  ["a remark", { remarkName: "老季", realName: "季明轩", name: "J", isExternal: true }, normal, "老季"],
  ["a real name", { realName: "季明轩", name: "J", isExternal: true }, normal, "季明轩"],
  ["a masked real name", { realName: "**轩", name: "J", isExternal: true }, normal, "J"],
  ["a colleague's name", { realName: "季明轩", name: "J" }, normal, "J"],
  ["a stranger found by number", { realName: "季明轩", name: "J", isStranger: true }, addNewExternal, "**轩"],
  ["nothing", {}, normal, ""],
])("%s is the name of somebody outside", (_, person, isFrom, name) => {
  expect(outsideName(person, isFrom)).toBe(name);
});

const chain = (departmentChain: string, job: string, isMain = false): DepartmentChain => ({
  departmentIds: [1],
  departmentChain,
  departmentChainDesc: departmentChain,
  departmentIdInfoArray: [{ departmentid: 1, job, is_main_department: isMain }],
});
/**
 * The job A occurs twice, to show that it is listed once. The main department has no path, so it
 * yields the job B but no row.
 */
const chains = [chain("研究院", "A"), chain("", "B", true), chain("专项组", "A")];

// For the own view outside, the main job B goes before the position. An `externJob` goes before
// both.
test.each<[Partial<UserRecord>, boolean, boolean, string]>([
  [{ position: "总监", allDepartmentInfo: chains }, false, false, "总监"],
  [{ allDepartmentInfo: chains }, false, false, "A、B"],
  [{ position: "总监", allDepartmentInfo: chains }, true, true, "B"],
  [{ position: "总监", externJob: "顾问" }, true, false, "顾问"],
  [{}, false, false, ""],
])("the position of %j, outside %j", (person, isOutside, isOwn, text) => {
  expect(positionOf(person, { isOutside, isOwn })).toBe(text);
});

test("departments without a known path are not listed, nor are jobs where positions are hidden", () => {
  const shown = (hasJobs: boolean) => departmentRows(chains, hasJobs).map(({ name, job }) => `${name} ${job}`.trim());
  expect(shown(true)).toEqual(["研究院 A", "专项组 A"]);
  expect(shown(false)).toEqual(["研究院", "专项组"]);
});

const field = (fieldId: string, change: Partial<CustomField>): CustomField => ({
  fieldId,
  name: `名${fieldId}`,
  fieldType: 0,
  value: "",
  urlInfo: { name: "", url: "" },
  isExternalField: false,
  ...change,
});

test("each additional field is shown once, to the people it is meant for, and links to web pages only", () => {
  // Field 1 comes twice and its first value counts. Field 2 is empty and drops out. Field 4 keeps
  // its text but loses the address, which is not a web page.
  const fields = [
    field("1", { value: "B302" }),
    field("1", { value: "B303" }),
    field("2", {}),
    field("3", { fieldType: 1, urlInfo: { name: "主页", url: "https://a.example" } }),
    field("4", { fieldType: 1, urlInfo: { name: "脚本", url: "javascript:alert(1)" } }),
    field("5", { value: "外部", isExternalField: true }),
  ];
  const inside = [
    { label: "名1", value: "B302" },
    { label: "名3", value: "主页", url: "https://a.example" },
    { label: "名4", value: "脚本" },
  ];

  expect(customRows(fields, { isOutside: false, isOwn: false })).toEqual(inside);
  expect(customRows(fields, { isOutside: true, isOwn: false })).toEqual([...inside, { label: "名5", value: "外部" }]);
  // In the own view outside, only fields for outsiders remain, whereas another person's card shows
  // both kinds.
  expect(customRows(fields, { isOutside: true, isOwn: true })).toEqual([{ label: "名5", value: "外部" }]);
});

test("a manipulated mail address cannot add recipients to the mail", () => {
  // The question mark is encoded as %3F, so the URL has no query and all of the text stays in the
  // path.
  const { pathname, search } = new URL(mailLink("a@b.example?bcc=c@d.example"));

  expect([decodeURIComponent(pathname), search]).toEqual(["a@b.example?bcc=c@d.example", ""]);
});
