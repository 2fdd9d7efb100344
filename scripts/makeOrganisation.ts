/**
 * Makes an organisation's file for trials:
 * `node_modules/.bin/node scripts/makeOrganisation.ts FILE [PEOPLE] [CONVERSATIONS] [MESSAGES] [--units]`.
 * The conversations are those of linxiaoyu, the messages lie in one of them. Everybody's workbench has 300 applications.
 */
import { parseArgs } from "node:util";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { spell } from "../src/engine/profile/spelling.ts";
import { addManyApps } from "./makeApps.ts";
import { addChats } from "./makeChats.ts";

const SURNAMES = [
  ..."王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗郑梁谢宋唐许韩冯邓曹彭曾肖田董袁潘于蒋蔡余杜叶程苏魏吕丁任沈",
];
const GIVEN = [
  ..."伟芳娜敏静丽强磊军洋艳勇杰娟涛明超霞平刚桂英华玉兰文辉建国志斌宇浩然子涵梓晨欣怡诗雨思远佳琪博雅俊凯",
];
const REGIONS = ["华北", "华东", "华南", "华中", "西南", "西北", "东北", "海外"];
const FIELDS = [
  "软件工程",
  "数据服务",
  "基础设施",
  "信息安全",
  "产品设计",
  "项目管理",
  "客户支持",
  "财务",
  "人力资源",
  "行政",
];
const POSITIONS = ["工程师", "高级工程师", "项目经理", "分析师", "设计师", "专员", "主管", "助理"];

const PEOPLE_IN_A_TEAM = 20;
/** The share of all people that are in the largest department. */
const SHARE_OF_THE_LARGEST = 0.2;
/** One in so many people belongs to two teams. */
const IN_TWO_TEAMS = 23;
const FIRST_PERSON = 20_100_001;
const FIRST_DEPARTMENT = 1_000;
const ROOT = 100;
const APPS = 300;

/**
 * Adds this many people to the directory: a fifth of them in one department, the others in teams three levels below the
 * top. All have the same password as the sample's people.
 */
export async function addCrowd(organisation: Organisation, count: number): Promise<void> {
  const names = Array.from({ length: count }, (_, index) => nameOf(index));
  const spellings = new Map(
    await Promise.all([...new Set(names)].map(async (name) => [name, await spell(name)] as const)),
  );
  const pictures = organisation.rows<{ address: string }>`SELECT address FROM pictures`;

  organisation.commit((change) => {
    const { company, password } = change.row<{ company: string; password: string }>`
      SELECT company, password FROM accounts JOIN people ON id = person LIMIT 1`!;
    let departments = FIRST_DEPARTMENT;
    const addDepartment = (parent: number, name: string): number => {
      const id = departments++;
      change.run`
        INSERT INTO departments (id, company, parent, name, place) VALUES (${id}, ${company}, ${parent}, ${name}, ${id})`;
      return id;
    };
    const regions = REGIONS.map((region) => addDepartment(ROOT, `${region}分院`));
    const fields = regions.flatMap((region) => FIELDS.map((field) => addDepartment(region, `${field}部`)));
    const inLargest = Math.floor(count * SHARE_OF_THE_LARGEST);
    const teams = Array.from({ length: Math.ceil((count - inLargest) / PEOPLE_IN_A_TEAM) }, (_, index) =>
      addDepartment(fields[index % fields.length]!, `${Math.floor(index / fields.length) + 1}组`),
    );
    const largest = addDepartment(ROOT, "客户服务中心");
    const addMember = (department: number, person: string, job: string, isMain = 1) =>
      change.run`
        INSERT OR IGNORE INTO members (department, person, job, is_main) VALUES (${department}, ${person}, ${job}, ${isMain})`;

    for (const [index, name] of names.entries()) {
      const id = String(FIRST_PERSON + index);
      const { pinyin, initials } = spellings.get(name)!;
      const account = `${pinyin.replaceAll(" ", "")}${index + 1}`;
      const position = POSITIONS[index % POSITIONS.length]!;
      change.run`
        INSERT INTO people (
          id, account, company, joined, name, pinyin, initials, gender, avatar, mobile, is_mobile_verified, phone, email, position,
          real_name, cloud_id, made_up_name
        ) VALUES (
          ${id}, ${account}, ${company}, ${1_500_000_000 + index * 600}, ${name}, ${pinyin}, ${initials}, ${1 + (index % 2)},
          ${index % 2 === 0 ? pictures[index % pictures.length]!.address : ""}, ${String(15_410_000_000 + index)}, 1,
          ${String(100_000 + index)}, ${`${account}@qinghe.example`}, ${position}, ${name},
          ${String(FIRST_PERSON + 10_000_000 + index)}, ${name}
        )`;
      addMember(index < inLargest ? largest : teams[index % teams.length]!, id, position);
      if (index % IN_TWO_TEAMS === 0) addMember(teams[(index + 1) % teams.length]!, id, "项目成员", 0);
      change.run`INSERT INTO accounts (person, password) VALUES (${id}, ${password})`;
    }
  });
}

/**
 * Makes every department below the top a unit, and turns on the setting with which such organisations load their
 * directory.
 */
export function divideIntoUnits(organisation: Organisation): void {
  organisation.commit((change) => {
    change.run`UPDATE departments SET is_unit = 1 WHERE parent = ${ROOT}`;
    change.run`UPDATE switches SET value = 'true' WHERE key = 'qz254_unit_arch'`;
  });
}

/** A name for this number. It is the same in each run, and some people share a name. */
function nameOf(index: number): string {
  const pick = (letters: string[], step: number) => letters[Math.floor(index / step) % letters.length]!;
  const surname = pick(SURNAMES, 1);
  const first = pick(GIVEN, 7);
  return index % 5 === 0 ? surname + first : surname + first + pick(GIVEN, 331);
}

if (import.meta.main) {
  const { positionals, values } = parseArgs({ allowPositionals: true, options: { units: { type: "boolean" } } });
  const [file, ...given] = positionals;
  const [people = 5000, conversations = 5000, messages = 50_000] = given.map(Number);
  if (!file || given.some((count) => !/^\d+$/.test(count))) throw new Error("Which file, and how many of each?");
  const organisation = openOrganisation(file);
  await addCrowd(organisation, people);
  if (values.units) divideIntoUnits(organisation);
  addChats(organisation, "linxiaoyu", { conversations, messages });
  await addManyApps(organisation, APPS);
  organisation.close();
}
