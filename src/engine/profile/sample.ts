import { scryptSync } from "node:crypto";
import { kMvCorpId, UserType } from "../../common/codes/user.ts";
import type { Writer } from "../data/database.ts";
import type { ServicePolicies } from "../setting/tables.ts";
import { Hidden } from "./hidden.ts";
import { drawLandscape } from "./landscape.ts";
import { addPicture } from "./pictures.ts";
import type { Policies } from "./policies.ts";
import { EVERY_DEVICE } from "./tables.ts";

/** The password of everybody in a new organisation. */
const PASSWORD = "qinghe123";

const HOME = "9000000001";
const STUDIO = "9000000002";
const INSTRUMENTS = "9000000003";
const LOGISTICS = "9000000004";
const LABORATORY = "9000000005";

const companies = [
  { id: HOME, shortName: "青禾研究院", name: "青禾数据科学研究院", authType: 2 },
  { id: STUDIO, shortName: "云麓设计", name: "云麓设计工作室有限公司", authType: 2 },
  { id: INSTRUMENTS, shortName: "Larkfield", name: "Larkfield Instruments Ltd.", leastVersion: "9.0.0" },
  { id: LOGISTICS, shortName: "远山物流", name: "远山物流有限公司", isAway: true },
  { id: LABORATORY, shortName: "北塔实验室", name: "北塔实验室" },
  { id: kMvCorpId, shortName: "Mivora", name: "Mivora" },
];

const departments: [id: number, company: string, parent: number | null, name: string][] = [
  [100, HOME, null, "青禾研究院"],
  [110, HOME, 100, "院办公室"],
  [120, HOME, 100, "信息化部"],
  [121, HOME, 120, "平台研发组"],
  [122, HOME, 120, "运行保障组"],
  [130, HOME, 100, "数据治理中心"],
  [131, HOME, 130, "标准与质量组"],
  [132, HOME, 130, "数据服务组"],
  [140, HOME, 100, "人力资源部"],
  [150, HOME, 100, "财务与采购部"],
  [160, HOME, 100, "国际合作部"],
  [170, HOME, 100, "平台迁移专项组"],
  [200, STUDIO, null, "云麓设计"],
  [300, INSTRUMENTS, null, "Larkfield"],
  [400, LOGISTICS, null, "远山物流"],
  [500, LABORATORY, null, "北塔实验室"],
];

type Person = [name: string, spelling: string, gender: 1 | 2, department: number, position: string, account?: string];

/**
 * Every second person gets a picture. Without an account of their own, people get one that is spelled like their name.
 */
const people: Person[] = [
  ["林晓雨", "lin xiao yu", 2, 120, "项目经理"],
  ["陈志远", "chen zhi yuan", 1, 120, "平台架构师"],
  ["周若彤", "zhou ruo tong", 2, 130, "数据产品经理"],
  ["何静怡", "he jing yi", 2, 130, "数据治理经理"],
  ["许文博", "xu wen bo", 1, 120, "性能测试工程师"],
  ["沈嘉树", "shen jia shu", 1, 120, "部门主任"],
  ["顾思齐", "gu si qi", 1, 120, "技术文档工程师"],
  ["罗子墨", "luo zi mo", 1, 121, "后端工程师"],
  ["唐雨桐", "tang yu tong", 2, 121, "前端工程师"],
  ["高远航", "gao yuan hang", 1, 122, "运维工程师"],
  ["江予安", "jiang yu an", 1, 122, "值班经理"],
  ["方知夏", "fang zhi xia", 2, 110, "行政主管"],
  ["贺子衿", "he zi jin", 2, 131, "标准工程师"],
  ["宋一鸣", "song yi ming", 1, 110, "秘书"],
  ["陆听澜", "lu ting lan", 2, 132, "数据分析师"],
  ["温以宁", "wen yi ning", 2, 140, "招聘主管"],
  ["程亦凡", "cheng yi fan", 1, 121, "后端工程师"],
  ["严书瑶", "yan shu yao", 2, 150, "会计"],
  ["俞清和", "yu qing he", 1, 110, "院长"],
  ["丁若水", "ding ruo shui", 2, 132, "数据分析师"],
  ["孟昭阳", "meng zhao yang", 1, 121, "架构师"],
  ["白鹭洲", "bai lu zhou", 1, 121, "测试工程师"],
  ["夏知秋", "xia zhi qiu", 2, 131, "质量工程师"],
  ["欧阳静", "ou yang jing", 2, 140, "部门主任"],
  ["秦时月", "qin shi yue", 2, 132, "数据工程师"],
  ["叶南星", "ye nan xing", 1, 122, "网络工程师"],
  ["苏木晨", "su mu chen", 1, 150, "采购专员"],
  ["纪云舒", "ji yun shu", 2, 150, "部门主任"],
  ["蒋怀远", "jiang huai yuan", 1, 160, "部门主任"],
  ["姚佳音", "yao jia yin", 2, 160, "翻译"],
  ["Emma Lindqvist", "emma lindqvist", 2, 160, "Liaison Officer"],
  ["Tomas Okafor", "tomas okafor", 1, 160, "Research Fellow"],
  ["Ines Moreau", "ines moreau", 2, 132, "Data Scientist"],
  ["Daniel Brandt", "daniel brandt", 1, 121, "Software Engineer"],
  ["曾令仪", "zeng ling yi", 2, 140, "培训专员"],
  ["石松年", "shi song nian", 1, 122, "机房主管"],
  ["冯雪见", "feng xue jian", 2, 121, "设计师"],
  ["杜衡之", "du heng zhi", 1, 131, "标准工程师"],
  ["袁青禾", "yuan qing he", 2, 110, "档案管理员"],
  ["廖长风", "liao chang feng", 1, 122, "安全工程师"],

  ["潘予白", "pan yu bai", 1, 140, "实习生", "newcomer"],
  ["范晓峰", "fan xiao feng", 1, 150, "采购专员", "locked"],
  ["彭安然", "peng an ran", 2, 131, "质量工程师", "unbound"],
  ["邹国平", "zou guo ping", 1, 150, "出纳", "code20"],
  ["谭明远", "tan ming yuan", 1, 121, "后端工程师", "code129"],
  ["熊文静", "xiong wen jing", 2, 131, "标准工程师", "code130"],
  ["黎向东", "li xiang dong", 1, 122, "运维工程师", "code142"],
  ["邱思远", "qiu si yuan", 1, 122, "运维工程师", "code143"],
  ["侯雅婷", "hou ya ting", 2, 132, "数据分析师", "code144"],
  ["龙天佑", "long tian you", 1, 160, "翻译", "code145"],
  ["段锦书", "duan jin shu", 2, 160, "翻译", "code146"],
  ["钱一诺", "qian yi nuo", 2, 140, "薪酬专员", "code149"],
  ["汤若飞", "tang ruo fei", 1, 121, "测试工程师", "code150"],
  ["卢小满", "lu xiao man", 2, 110, "前台", "guest"],

  ["季明轩", "ji ming xuan", 1, 200, "创意总监"],
  ["乔安娜", "qiao an na", 2, 200, "视觉设计师"],
  ["武长空", "wu chang kong", 1, 200, "客户经理"],
  ["周若彤", "zhou ruo tong", 2, 200, "特邀顾问", "zhouruotong.yunlu"],
  ["周若彤", "zhou ruo tong", 2, 500, "评审专家", "zhouruotong.beita"],
  ["邓北辰", "deng bei chen", 1, 500, "主任"],
  ["Helen Marsh", "helen marsh", 2, 300, "Account Manager", "code137"],
  ["Oliver Grant", "oliver grant", 1, 300, "Field Engineer"],
  ["韩立群", "han li qun", 1, 400, "调度经理", "code4"],
  ["康乐", "kang le", 1, 0, ""],
  ["Mia Torres", "mia torres", 2, 0, ""],
  ["莫知秋", "mo zhi qiu", 1, 500, "实验员", "code147"],
];

const idOf = (index: number) => String(20000001 + index);

/** All others have no English name. */
const englishNames: Record<string, string> = {
  陈志远: "Zhiyuan Chen",
  周若彤: "Ruotong Zhou",
  蒋怀远: "Huaiyuan Jiang",
  姚佳音: "Jiayin Yao",
};

const policies: Omit<Policies, keyof ServicePolicies | "loginCodeSeconds" | "thirdParty" | "providerSecret"> = {
  agencyName: "qinghe",
  home: HOME,
  inner: { ip: "10.20.0.8", port: 8443 },
  outer: { ip: "im.qinghe.example", port: 443 },
  loginType: { qrcode: false, account: true, dynamicVerifyCode: true, thirdApp: false },
  helpUrl: "",
  updateUrl: "https://download.qinghe.example/kelvo",
  hasStrictPasswords: false,
  noEditDefaultFields: [1, 4, 8],
  noEditCustomFields: ["工号"],
  customFields: [
    { fieldId: "1", name: "工号", fieldType: 0, isExternalField: false },
    { fieldId: "2", name: "办公地点", fieldType: 0, isExternalField: false },
    { fieldId: "3", name: "个人主页", fieldType: 1, isExternalField: true },
  ],
  holdsMobilesBack: true,
  mobilesADay: 100,
  allowsCalls: true,
  allowsMeetings: true,
  allowsOutsideContacts: true,
  maxTransferFileSize: 0,
  urlProtocolWhitelist: [],
  isOpenContactWatermark: false,
  IsOpenRoomWaterMark: false,
  isOpenImageWatermark: false,
  isOpenCalendarWatermark: false,
  customWaterMarkingWording: "",
  waterMarkDisplayFields: [1, 6],
  waterMarkDisplayField_ids: [],
  chatTitleInfo: { isShowMobile: false, isShowTel: true, isShowEmail: false, isShowParty: true, isShowDuty: true },
  awayAfter: 300,
};

/** Tells people whom the sample has made from those whom the organisation has added or given another name. */
export const madeUpNames = {
  tables: `
    /** The name that the sample has given. Other people have none. */
    ALTER TABLE people ADD COLUMN made_up_name TEXT;`,
  fill: (organisation: Writer): void => {
    for (const [index, [name]] of people.entries()) {
      organisation.run`UPDATE people SET made_up_name = ${name} WHERE id = ${idOf(index)}`;
    }
  },
};

/** Adds the sample organisation: people, and an account for each possible outcome of a sign-in. */
export function addSample(organisation: Writer): void {
  for (const [key, value] of Object.entries(policies)) {
    organisation.run`INSERT INTO policies (key, value) VALUES (${key}, ${JSON.stringify(value)})`;
  }
  for (const { id, shortName, name, authType = 0, isAway = false, leastVersion = "" } of companies) {
    organisation.run`
      INSERT INTO companies (id, short_name, name, auth_type, is_away, least_version)
      VALUES (${id}, ${shortName}, ${name}, ${authType}, ${Number(isAway)}, ${leastVersion})`;
  }
  for (const [id, company, parent, name] of departments) {
    organisation.run`
      INSERT INTO departments (id, company, parent, name, place) VALUES (${id}, ${company}, ${parent}, ${name}, ${id})`;
  }
  addPeople(organisation);
  addWaysToSignIn(organisation);
  addAcquaintances(organisation);
}

function addPeople(organisation: Writer): void {
  const salt = "b1d6a1c0f2e34857";
  const password = `${salt}:${scryptSync(PASSWORD, salt, 32).toString("hex")}`;
  const companyOf = new Map(departments.map(([id, company]) => [id, company]));

  people.forEach(([name, spelling, gender, department, position, account], index) => {
    const id = idOf(index);
    const syllables = spelling.split(" ");
    const latin = syllables.join("");
    const company = companyOf.get(department) ?? kMvCorpId;
    const isColleague = company === HOME;
    const isConsumer = company === kMvCorpId;
    organisation.run`
      INSERT INTO people (
        id, account, company, type, joined, name, english_name, pinyin, initials, gender, avatar,
        mobile, is_mobile_verified, phone, email, position, real_name, cloud_id, open_id
      ) VALUES (
        ${id}, ${isConsumer ? "" : (account ?? latin)}, ${company}, ${isConsumer ? UserType.kOuterUser : UserType.kNormal}, ${1_600_000_000 + index * 86_400},
        ${name}, ${englishNames[name] ?? ""}, ${spelling}, ${syllables.map(([letter]) => letter).join("")},
        ${gender}, ${index % 2 === 0 ? addPicture(organisation, "svg", Buffer.from(drawLandscape(id))) : ""},
        ${String(15400001001 + index)}, 1, ${isColleague ? String(8201 + index) : ""},
        ${isColleague ? `${latin}@qinghe.example` : ""}, ${position}, ${name},
        ${String(30000001 + index)}, ${isConsumer ? `mv-${id}` : ""}
      )`;
    if (isConsumer) return;
    organisation.run`
      INSERT INTO members (department, person, job, place) VALUES (${department}, ${id}, ${position}, ${index})`;
    organisation.run`
      INSERT INTO accounts (person, password) VALUES (${id}, ${password})`;
  });
}

/** Accounts such as "code129" are refused with that code until its cause is removed. */
function addWaysToSignIn(organisation: Writer): void {
  const person = (account: string) => personOf(organisation, account);
  const passwordStates = { newcomer: "initial", code129: "expired", code130: "reset", code144: "weak" };
  for (const [account, state] of Object.entries(passwordStates)) {
    organisation.run`UPDATE accounts SET password_state = ${state} WHERE person = ${person(account)}`;
  }
  organisation.run`UPDATE accounts SET wrong_passwords = 5 WHERE person = ${person("locked")}`;
  organisation.run`UPDATE accounts SET is_disabled = 1 WHERE person = ${person("code20")}`;
  for (const code of [142, 143]) {
    organisation.run`UPDATE accounts SET phone_refusal = ${code} WHERE person = ${person(`code${code}`)}`;
  }
  for (const account of ["code145", "code146", "code147", "code150"]) {
    organisation.run`UPDATE accounts SET checks_devices = 1 WHERE person = ${person(account)}`;
  }
  // This lock never expires.
  organisation.run`
    INSERT INTO devices (person, device, wrong_checks, last_wrong_check)
    VALUES (${person("code147")}, ${EVERY_DEVICE}, 3, ${Number.MAX_SAFE_INTEGER})`;
  organisation.run`UPDATE accounts SET binding = 'wanted' WHERE person = ${person("unbound")}`;
  organisation.run`UPDATE accounts SET binding = 'needed' WHERE person = ${person("code149")}`;
  for (const account of ["unbound", "code146", "code149", "code150"]) {
    organisation.run`UPDATE people SET mobile = '', is_mobile_verified = 0 WHERE id = ${person(account)}`;
  }
  for (const account of ["unbound", "code149", "code150"]) {
    organisation.run`UPDATE people SET email = '' WHERE id = ${person(account)}`;
  }
}

/** Adds people with several jobs, notes, favourites, contacts outside, and contact requests. */
function addAcquaintances(organisation: Writer): void {
  const person = (account: string) => personOf(organisation, account);
  const lin = person("linxiaoyu");
  const [chen, zhou, ji] = [person("chenzhiyuan"), person("zhouruotong"), person("jimingxuan")];

  const team = {
    linxiaoyu: "项目经理",
    chenzhiyuan: "技术负责人",
    xuwenbo: "压测",
    gaoyuanhang: "割接",
    dingruoshui: "",
  };
  for (const [place, [account, job]] of Object.entries(team).entries()) {
    organisation.run`
      INSERT INTO members (department, person, job, is_main, place)
      VALUES (170, ${person(account)}, ${job}, 0, ${place})`;
  }
  organisation.run`
    INSERT INTO remarks (owner, person, description) VALUES (${lin}, ${chen}, '迁移专项技术负责人，周三全天在 B 座')`;
  for (const favourite of [chen, zhou]) {
    organisation.run`INSERT INTO favourite_people (owner, person) VALUES (${lin}, ${favourite})`;
  }
  organisation.run`INSERT INTO favourite_departments (owner, department) VALUES (${lin}, 170)`;

  const [kang, mia] = organisation.rows<{ id: string }>`SELECT id FROM people WHERE company = ${kMvCorpId} ORDER BY id`;
  for (const contact of [ji, kang!.id]) {
    organisation.run`INSERT INTO outside_contacts (owner, person) VALUES (${lin}, ${contact}), (${contact}, ${lin})`;
  }
  organisation.run`
    INSERT INTO contact_applications (applicant, person, reason, source) VALUES
      (${mia!.id}, ${lin}, '你好，我是 Mia，想请教数据开放平台的问题。', 1),
      (${person("qiaoanna")}, ${lin}, '我是云麓设计的乔安娜，一起做年报视觉。', 4)`;

  // The same number in three companies. In the last one she has not accepted the invitation yet.
  for (const account of ["zhouruotong.yunlu", "zhouruotong.beita"]) {
    organisation.run`
      UPDATE people SET mobile = (SELECT mobile FROM people WHERE id = ${zhou}) WHERE id = ${person(account)}`;
  }
  organisation.run`UPDATE people SET status = 'invited' WHERE id = ${person("zhouruotong.beita")}`;

  organisation.run`
    UPDATE people SET hides = ${Hidden.mobile}, chat_rule = 'ask' WHERE id = ${person("yuqinghe")}`;
  organisation.run`UPDATE people SET sees_directory = 0 WHERE id = ${person("guest")}`;
  for (const account of ["gaoyuanhang", "dengbeichen"]) {
    organisation.run`UPDATE people SET is_administrator = 1 WHERE id = ${person(account)}`;
  }
  organisation.run`UPDATE people SET cloud_id = '0' WHERE id = ${person("tangyutong")}`;
  organisation.run`UPDATE people SET status = 'left' WHERE id = ${person("shisongnian")}`;
  organisation.run`DELETE FROM members WHERE person = ${person("shisongnian")}`;
}

function personOf(organisation: Writer, account: string): string {
  const found = organisation.row<{ id: string }>`SELECT id FROM people WHERE account = ${account}`;
  if (!found) throw new Error(`Nobody is called ${account}`);
  return found.id;
}
