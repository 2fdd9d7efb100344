/*
 * Fills the workbench of a sample organisation with groups, applications, icons, menus and stored
 * answers. `addSampleApps` writes the groups first, because applications refer to them, then the
 * applications, then the answers, which refer to applications. Menus and answers come from the
 * same `Answers` object: `menuOf` turns it into the items that people see, `keepAnswers` into
 * rows. A pressed item finds its text through the key that both take from the name, so the two
 * functions have to change together.
 */
import type { AppId, AppMenuItem } from "../../bridge/workbench.ts";
import type { Writer } from "../data/database.ts";
import { addPicture } from "../profile/pictures.ts";
import { lastingAddress } from "../sites/addresses.ts";
import { drawIcon, type Sign } from "./icons.ts";

/** Applications with code of their own, see `LiveApp`. */
export const SampleApp = { leave: 4001, rooms: 4002, attendance: 4003, news: 4004 } as const;

/**
 * The group for entries that name none. Its id 1 is already taken by the group that
 * `firstAppTables` creates, which is thereby renamed and moved to second place.
 */
const OFFICE = { id: 1, name: "办公协同", place: 2 };
/**
 * Shown by `place`, not by id: group 2 comes first, then 1, then 3.
 */
const groups = [{ id: 2, name: "待办", place: 1 }, OFFICE, { id: 3, name: "科研与人事", place: 3 }];

interface SampleEntry {
  id: AppId;
  name: string;
  description: string;
  icon: [Sign, ground: number];
  group?: number;
  /**
   * Address of its start page. Without one it is stored as empty, and the application is used
   * through its conversation.
   */
  home?: string;
  /** Shows figures on the workbench. */
  hasFigures?: boolean;
  /** Answers to the items of its menu. An item with a submenu has an object with the answers of that. */
  answers?: Answers;
}

interface Answers {
  /**
   * Names must be unique within an application, even across submenus, because the rows are keyed
   * by application and name alone. Names that look like whole numbers would also jump to the front
   * of the menu, as JavaScript orders such keys first.
   */
  [item: string]: string | Answers;
}

/**
 * The order here is the order on the workbench, as the position becomes part of `place`.
 */
const apps: SampleEntry[] = [
  {
    id: SampleApp.leave,
    name: "请假申请",
    description: "提交和审批请假",
    icon: ["listChecks", 0],
    group: 2,
    hasFigures: true,
  },
  {
    id: SampleApp.news,
    name: "通知公告",
    description: "单位的最新消息",
    icon: ["megaphone", 4],
    group: 2,
    home: lastingAddress("news", "/"),
    hasFigures: true,
  },
  { id: SampleApp.rooms, name: "会议室预订", description: "查看和预订会议室", icon: ["calendarCheck", 1] },
  { id: SampleApp.attendance, name: "考勤打卡", description: "上下班打卡与记录", icon: ["clock", 2] },
  {
    id: 4005,
    name: "用印申请",
    description: "公章与合同章",
    icon: ["signature", 5],
    answers: {
      办理流程:
        "1. 部门负责人在申请单上签字。\n2. 带上申请单和文件，到院办公室登记。\n3. 当场用印，原件带走，办公室留存复印件。",
      所需材料: "用印申请单一份，待盖章文件的全部页。合同另需法务审核意见。",
      联系人: "院办公室，内线 8000。工作日 8:30 至 17:30。",
    },
  },
  {
    id: 4006,
    name: "公务用车",
    description: "市内与长途用车",
    icon: ["carFront", 2],
    answers: {
      怎样预约: "市内用车提前两小时、长途用车提前一天，向车队说明时间、地点和人数。",
      用车标准: "两人以上外出，或携带设备、涉密材料时，可以申请公务用车。其他情况请乘公共交通，凭票报销。",
      车队电话: "内线 8001，夜间和节假日也有人接听。",
    },
  },
  {
    id: 4007,
    name: "物资领用",
    description: "办公用品与设备",
    icon: ["package", 3],
    answers: {
      领用时间: "每周二、周四 14:00 至 16:30，一号楼地下一层库房。",
      可领物品: {
        文具: "签字笔、笔记本、文件夹、便签。每人每月一份，无需审批。",
        耗材: "硒鼓、墨盒和打印纸按部门领取，请带上旧硒鼓。",
        设备: "显示器、键盘等设备需要部门负责人签字，三个工作日内配送。",
      },
    },
  },
  {
    id: 4008,
    name: "访客预约",
    description: "来访登记",
    icon: ["idCard", 6],
    answers: {
      预约须知: "请在来访前一天，把访客的姓名、单位、车牌和到达时间告诉门卫室。访客凭身份证换取访客证。",
      停车位置: "访客车辆停在东门停车场，两小时内免费。",
      门卫室: "东门内线 8110，南门内线 8112。",
    },
  },
  {
    id: 4009,
    name: "报修服务",
    description: "水电、网络与办公设备",
    icon: ["wrench", 7],
    answers: {
      报修: {
        网络: "请先确认网线已插好，并重新启动电脑。仍不能上网时，拨打内线 8300，说明房间号和网口编号。",
        水电: "请拨打内线 8120，半小时内有人上门。漏水时请先关闭房间内的阀门。",
        打印机: "卡纸时请按机身上的图示取出纸张。其他故障请拨打内线 8301，并报出机身上的编号。",
      },
      服务时间: "工作日 8:00 至 18:00。水电急修全天有人值班。",
    },
  },
  {
    id: 4010,
    name: "图书室",
    description: "借阅与荐购",
    icon: ["bookOpen", 0],
    group: 3,
    answers: {
      开放时间: "工作日 9:00 至 17:30，周三延长至 20:00。",
      借阅规则: "每人每次可借三册，借期四周，可以续借一次。",
    },
  },
  {
    id: 4011,
    name: "仪器共享",
    description: "大型仪器的开放时间",
    icon: ["microscope", 1],
    group: 3,
    answers: {
      开放仪器: "电子显微镜：二号楼 105。\n质谱仪：二号楼 108。\n三维扫描仪：三号楼 201。",
      使用条件: "首次使用前须参加半天的操作培训，每月第一个周一开课。",
    },
  },
  {
    id: 4012,
    name: "培训学习",
    description: "课程安排",
    icon: ["graduationCap", 5],
    group: 3,
    answers: {
      本月课程: "数据分级标准解读：第二周周四 14:00。\n公文写作：第三周周二 9:30。\n地点均为一号楼报告厅。",
      怎样报名: "向所在部门的联络员报名，开课前一天截止。",
    },
  },
];

/** Applications that exist since before there was a workbench. They get icons and menus. */
const older: [AppId, SampleEntry["icon"], Answers][] = [
  [3001, ["messageSquareText", 6], {}],
  [
    3002,
    ["bus", 1],
    {
      今日班车: "17:40、18:20、19:30，东门发车。",
      行车路线: { 一号线: "东门、科技路、火车站、滨湖新村。", 二号线: "东门、大学城、体育中心、北苑。" },
    },
  ],
  [
    3003,
    ["utensils", 4],
    {
      今日推荐: "糖醋小排、清炒时蔬、番茄牛腩。",
      营业时间: "早餐 7:00 至 9:00，午餐 11:30 至 13:00，晚餐 17:30 至 18:30。",
    },
  ],
];

/** Applications that everybody in the sample has pinned. */
const CHOSEN = [SampleApp.rooms, SampleApp.attendance, 3003, 3002, 4009];

/**
 * Meant for one run per organisation: groups may exist already, but a second insert of the same
 * application breaks its primary key. The applications in `older` must exist beforehand, since
 * they are updated and not inserted.
 */
export function addSampleApps(organisation: Writer): void {
  for (const { id, name, place } of groups) {
    organisation.run`
      INSERT INTO app_groups (id, name, place) VALUES (${id}, ${name}, ${place})
      ON CONFLICT DO UPDATE SET name = excluded.name, place = excluded.place`;
  }
  const iconOf = ([sign, ground]: [Sign, number]) =>
    addPicture(organisation, "svg", Buffer.from(drawIcon(sign, ground)));
  // Places start at 20, behind the first applications at 0 and 1. The agent number is derived from
  // the id, 4005 giving 3004005, so unique ids keep it unique.
  for (const [place, { id, name, description, icon, ...more }] of apps.entries()) {
    const { group = OFFICE.id, home = "", hasFigures = false, answers = {} } = more;
    // The secret is made here because the column's default is empty. `hasFigures` becomes style 1,
    // key figures, or 0, plain.
    organisation.run`
      INSERT INTO apps (id, agent, app_group, place, name, description, icon, home_url, secret, style, menu) VALUES (
        ${id}, ${3_000_000 + id}, ${group}, ${20 + place}, ${name}, ${description}, ${iconOf(icon)}, ${home},
        lower(hex(randomblob(16))), ${Number(hasFigures)}, ${JSON.stringify(menuOf(answers))})`;
    keepAnswers(organisation, id, answers);
  }
  for (const [id, icon, answers] of older) {
    // For 3001 the empty object gives the menu "[]" and no answers.
    organisation.run`UPDATE apps SET icon = ${iconOf(icon)}, menu = ${JSON.stringify(menuOf(answers))} WHERE id = ${id}`;
    keepAnswers(organisation, id, answers);
  }
  // `json_each` yields the position in the list as `key` and the application as `value`, so 4002
  // gets place 0 and 4003 place 1. People without an account get no rows.
  organisation.run`
    INSERT INTO common_apps (person, app, place) SELECT people.id, chosen.value, chosen.key
    FROM people CROSS JOIN json_each(${JSON.stringify(CHOSEN)}) AS chosen
    WHERE people.id IN (SELECT person FROM accounts)`;
}

function menuOf(answers: Answers): AppMenuItem[] {
  return Object.entries(answers).map(([name, answer]) => {
    const isAnswer = typeof answer === "string";
    // An item with a submenu gets an empty key, because pressing it has no answer of its own. So
    // 报修 has an empty key and three buttons, while 服务时间 has its own name as key and no buttons.
    return { name, type: 1, url: "", key: isAnswer ? name : "", subButtons: isAnswer ? [] : menuOf(answer) };
  });
}

function keepAnswers(organisation: Writer, app: AppId, answers: Answers): void {
  for (const [key, answer] of Object.entries(answers)) {
    if (typeof answer === "string") {
      organisation.run`INSERT INTO app_answers (app, key, text) VALUES (${app}, ${key}, ${answer})`;
    } else {
      // Submenus are flattened: the three answers under 报修 become rows beside 服务时间, and 报修 itself
      // gets none.
      keepAnswers(organisation, app, answer);
    }
  }
}
