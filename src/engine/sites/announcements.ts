import type { UserId } from "../../bridge/ids.ts";
import type { ArticlesContent } from "../../bridge/message.ts";
import type { KeyFigure } from "../../bridge/workbench.ts";
import { ContentType } from "../../common/codes/message.ts";
import type { Reader, Writer } from "../data/database.ts";
import { drawPicture } from "../message/drawing.ts";
import { addFile } from "../message/files.ts";
import { lastingAddress } from "./addresses.ts";

export interface Announcement {
  id: number;
  /** In seconds. */
  time: number;
  title: string;
  summary: string;
  text: string;
  /** Id of a file, or empty. */
  picture: string;
}

export const announcementTables = `
  CREATE TABLE announcements (
    id INTEGER PRIMARY KEY,
    time INTEGER NOT NULL,
    title TEXT NOT NULL,
    summary TEXT NOT NULL,
    text TEXT NOT NULL,
    picture TEXT NOT NULL
  ) STRICT;
  CREATE TABLE announcement_readers (
    announcement INTEGER NOT NULL REFERENCES announcements,
    person TEXT NOT NULL REFERENCES people,
    PRIMARY KEY (announcement, person)
  ) STRICT, WITHOUT ROWID;`;

const DAY = 24 * 60 * 60;

const written: (Omit<Announcement, "time" | "picture"> & { daysAgo: number })[] = [
  {
    id: 101,
    daysAgo: 4,
    title: "关于国庆假期值班安排的通知",
    summary: "请各部门于周五前提交值班表。",
    text: "国庆假期期间，各部门须安排专人值班，保持电话畅通。\n请各部门于周五下班前，将值班表交至院办公室。如有调整，请提前一天告知。\n假期值班电话：8000。",
  },
  {
    id: 102,
    daysAgo: 4,
    title: "新版数据分级标准发布",
    summary: "自下月起施行。",
    text: "《数据分级标准（第三版）》已经院务会审议通过，自下月一日起施行。\n新版将数据分为四级，并明确了各级数据的存储、传输和共享要求。\n数据治理中心将于下周举办两场说明会，时间另行通知。",
  },
  {
    id: 103,
    daysAgo: 2,
    title: "秋季健步走报名开始",
    summary: "全程六公里，沿湖往返。",
    text: "秋季健步走活动将于本月最后一个周六举行，全程六公里，沿湖往返。\n请于周三前向所在部门报名。活动当天八点三十分在东门集合。",
  },
  {
    id: 104,
    daysAgo: 2,
    title: "食堂下月菜单",
    summary: "新增两个素食窗口。",
    text: "食堂下月菜单已经排定，新增两个素食窗口，早餐供应时间延长至九点。\n有忌口或过敏的同事，可提前一天向食堂预订。",
  },
  {
    id: 105,
    daysAgo: 2,
    title: "图书室新到 120 册",
    summary: "以数据科学和管理类为主。",
    text: "图书室新到图书 120 册，以数据科学和管理类为主，即日起可以借阅。\n每人每次可借三册，借期四周。",
  },
];

const pictureFor = (id: number) => `announcement-${id}`;

/** The announcement as an article in a message. */
export const articleOf = ({
  id,
  title,
  summary,
  picture,
}: Pick<Announcement, "id" | "title" | "summary" | "picture">): ArticlesContent["articles"][number] => ({
  title,
  content: summary,
  url: lastingAddress("news", `/${id}`),
  previewImageUrl: picture,
  uniqid: String(id),
});

export function articlesWritten(...ids: number[]): ArticlesContent {
  const articles = written.filter(({ id }) => ids.includes(id));
  return {
    contentType: ContentType.APPNEWS,
    articles: articles.map((one) => articleOf({ ...one, picture: pictureFor(one.id) })),
  };
}

export function addAnnouncements(organisation: Writer): void {
  for (const { id, daysAgo, title, summary, text } of written) {
    const picture = addFile(organisation, `${title}.png`, drawPicture(title, 720, 320), pictureFor(id));
    organisation.run`
      INSERT INTO announcements (id, time, title, summary, text, picture)
      VALUES (${id}, unixepoch() - ${daysAgo * DAY}, ${title}, ${summary}, ${text}, ${picture})`;
  }
  // Older sample messages link to an address that does not exist.
  organisation.run`
    UPDATE messages SET content = replace(content, 'https://www.qinghe.example/news/', ${lastingAddress("news", "/")})
    WHERE kind = ${ContentType.APPNEWS}`;
}

/** Numbers that the workbench shows for announcements. */
export function unreadFigures(organisation: Reader, person: UserId): KeyFigure[] {
  const { all, unread } = organisation.row<{ all: number; unread: number }>`
    SELECT count(*) AS "all", count(*) - count(person) AS unread FROM announcements
    LEFT JOIN announcement_readers ON announcement = id AND person = ${person}`!;
  return [
    { key: "未读公告", value: String(unread), jumpUrl: lastingAddress("news", "/?unread") },
    { key: "全部公告", value: String(all), jumpUrl: lastingAddress("news", "/") },
  ];
}
