import sharp from "sharp";
import type { Organisation } from "../src/engine/data/organisation.ts";
import { addPicture } from "../src/engine/profile/pictures.ts";
import { lastingAddress } from "../src/engine/sites/addresses.ts";
import { drawIcon, signs } from "../src/engine/workbench/icons.ts";

const FIELDS = [
  ..."财务 人事 行政 采购 资产 合同 法务 审计 科研 教务 档案 信息 安全 后勤 基建 设备 车辆 餐饮 物业 医务".split(" "),
  ..."外事 宣传 工会 党务 纪检 图书 实验 质量 客服 物流".split(" "),
];
const TASKS = "申请 审批 查询 登记 预约 报表 台账 通知 统计 评价".split(" ");
const FIGURES = ["待处理", "本月新增", "已逾期"];
/** One in so many groups shows figures, a picture, a list or a web page. */
const STYLED = 3;
/** One in so many applications has a page. The others have a chat. */
const WITH_PAGE = 3;
const FIRST = 1_000_000;

/** Adds this many applications to everybody's workbench, in 30 groups of every kind. */
export async function addManyApps(organisation: Organisation, count: number): Promise<void> {
  const icons = await Promise.all(Array.from({ length: count }, (_, index) => pictureOf(index)));
  organisation.commit((change) => {
    for (const [index, field] of FIELDS.entries()) {
      change.run`INSERT INTO app_groups VALUES (${FIRST + index}, ${`${field}管理`}, ${FIRST + index})`;
    }
    for (let index = 0; index < count; index++) {
      const [id, group] = [FIRST + index, index % FIELDS.length];
      const round = Math.floor(index / FIELDS.length);
      const name = `${FIELDS[group]}${TASKS[round % TASKS.length]}${round < TASKS.length ? "" : round}`;
      const icon = addPicture(change, "png", icons[index]!);
      const home = index % WITH_PAGE === 0 ? lastingAddress("home", `/?app=${id}`) : "";
      const style = group % STYLED === 0 ? 1 + ((group / STYLED) % 4) : 0;
      change.run`
        INSERT INTO apps (id, agent, app_group, place, name, description, icon, home_url, secret, style) VALUES (
          ${id}, ${FIRST * 10 + id}, ${FIRST + group}, ${id}, ${name}, ${`${name}服务`}, ${icon}, ${home},
          lower(hex(randomblob(16))), ${style})`;
      if (style !== 1) continue;
      for (const [place, label] of FIGURES.entries()) {
        const value = String((index * (place + 3)) % 40);
        change.run`INSERT INTO app_figures VALUES (${id}, ${place}, ${label}, ${value}, ${home && `${home}&${place}`})`;
      }
    }
    change.announce("appsChanged", {});
  });
}

/** A bitmap, as organisations use them. Each SVG would be a document of its own in every place where it is shown. */
function pictureOf(index: number): Promise<Uint8Array> {
  const drawn = drawIcon(signs[index % signs.length]!, Math.floor(index / FIELDS.length));
  return sharp(Buffer.from(drawn)).png().toBuffer();
}
