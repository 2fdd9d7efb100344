import { expect, test } from "vitest";
import type { MessageContent } from "../src/bridge/message.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { addFile } from "../src/engine/message/files.ts";
import { webPages } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { listeningBrowser } from "./programs.ts";
import { draw, read, text, type Written } from "./written.ts";

const HOSTILE = `<img src=x onerror="document.title='run'"><a href="javascript:document.title='run'">哪里</a>`;

const article = (title: string, fields = {}) => ({
  title,
  content: "",
  url: `https://news.example/${title}`,
  previewImageUrl: "",
  uniqid: title,
  ...fields,
});
const notice = (fields: Partial<MessageContent>) =>
  (() => ({
    contentType: ContentType.kContentEmergency,
    mainTitle: "机房 A 区温度告警",
    mainDesc: "",
    cardImageUrl: "",
    cardImageRatio: 0,
    jumpList: [],
    verticalContentList: [],
    horizontalContentList: [],
    cardAction: { type: 0, url: "" },
    imageTextArea: { imageUrl: "", title: "", desc: "", type: 0, url: "" },
    ...fields,
  })) as Written;

test("each article of a message opens its own page and has its own menu", async () => {
  const cover = await draw(720, 320).png().toBuffer();
  const { app, page } = await read([
    () => ({ contentType: ContentType.APPNEWS, articles: ["one", "two", "three"].map((title) => article(title)) }),
    (change) => ({
      contentType: ContentType.APPNEWS,
      articles: [
        article("alone", { content: `第一行<br>${HOSTILE}`, previewImageUrl: addFile(change, "cover.png", cover) }),
      ],
    }),
    text({ text: "完" }),
  ]);
  const list = page.getByRole("log");
  const entry = (name: string) => list.getByRole("button", { name, exact: true });
  await entry("two").click();
  await eventually(async () => expect(await webPages(app)).toEqual(["https://news.example/two"]));

  await entry("three").click({ button: "right" });
  await choose(app, "收藏");
  await entry("three").click({ button: "right" });
  await choose(app, "打开");
  await eventually(async () => expect((await webPages(app)).at(-1)).toMatch(/three$/));
  const [kept] = await callsOf(page, "conversation/collectMessages");
  expect(kept).toMatchObject({ title: "three", webUrl: "https://news.example/three" });

  const alone = list.getByRole("button", { name: "alone" });
  await eventually(async () =>
    expect(await alone.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(720),
  );
  expect(await alone.textContent()).toContain("<img src=x");
  expect(await page.title()).not.toBe("run");
});

test("cards of applications and of the administration open their pages", async () => {
  const opened = listeningBrowser();
  const admin =
    (messageType: number, title: string): Written =>
    () => ({
      contentType: ContentType.ADMIN,
      messageType,
      title,
      description: "可管理信息化部的成员与应用",
      url: "https://admin.example/a",
      loginType: "web",
    });
  const { app, page } = await read([
    () => ({
      contentType: ContentType.APP_TEXT_CARD,
      title: "费用报销",
      description: `已通过\n${HOSTILE}`,
      url: "https://app.example/1",
      btnText: "",
    }),
    admin(1011, "你已被设为子管理员"),
    admin(1010, "转让"),
    text({ text: "完" }),
  ]);
  const list = page.getByRole("log");
  const card = list.getByRole("button", { name: "费用报销" });
  expect(await card.innerText()).toMatch(/已通过\n.*<img src=x.*详情$/s);
  await card.getByText("详情").click();
  await eventually(async () => expect(await webPages(app)).toEqual(["https://app.example/1"]));

  await list.getByText("[暂不支持此消息类型]").waitFor();
  const url = "https://admin.example/console";
  await ask(page, "debug/disturb", { command: "message/getAdminUrl", code: 0, data: { url } });
  await list.getByRole("button", { name: "你已被设为子管理员" }).dblclick();
  await eventually(() => expect(opened()).toBe(url));
  const [asked] = await callsOf(page, "message/getAdminUrl");
  expect(asked).toEqual({ messageType: 1011, url: "https://admin.example/a", loginType: "web" });
});

test("each part of an emergency notice opens its own page", async () => {
  const image = `data:image/png;base64,${(await draw(80, 80).png().toBuffer()).toString("base64")}`;
  const { app, page } = await read([
    notice({
      mainDesc: "请值班人员立即到场。",
      cardImageUrl: image,
      cardImageRatio: 2,
      imageTextArea: { imageUrl: image, title: "近一小时温度", desc: "每分钟更新", type: 1, url: "" },
      horizontalContentList: [
        { keyName: "值班人", value: "高远航", type: 1, url: "https://a.example:8443/person" },
        { keyName: "地图", value: "B 座", type: 2, url: "https://a.example/map" },
        { keyName: "发生时间", value: "10:36", type: 0, url: "" },
      ],
      jumpList: [
        { title: "查看处置流程", url: "https://a.example/steps" },
        { title: "本机文件", url: "/etc/passwd" },
      ],
      cardAction: { type: 1, url: "https://a.example/main" },
    }),
    notice({ mainTitle: "只供阅读", verticalContentList: [{ title: "影响时间", desc: "今晚" }] }),
    text({ text: "完" }),
  ]);
  const list = page.getByRole("log");
  const leads = async (part: string, to: string) => {
    const before = (await webPages(app)).length;
    await eventually(async () => {
      // Repeated, because a second click shortly after the first one is ignored.
      await list.getByText(part, { exact: true }).click();
      expect((await webPages(app)).slice(before)).toContain(`https://a.example/${to}`);
    });
  };
  await leads("请值班人员立即到场。", "main");
  await leads("近一小时温度", "main");
  await leads("高远航", "person");
  for (const part of ["B 座", "本机文件", "今晚"]) await list.getByText(part, { exact: true }).click();
  await leads("10:36", "main");
  await leads("查看处置流程", "steps");
  expect((await webPages(app)).join()).not.toMatch(/map|passwd/);
});
