import { expect, test } from "vitest";
import { messages, openChat } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { eventually } from "./eventually.ts";
import { button, frameOf, signIn } from "./signIn.ts";
import { atSignIn, signedInBeside } from "./situations.ts";

test("somebody who cannot verify a new device asks the administrators, and one of them approves it", async () => {
  const { app, page } = await atSignIn({
    change: (organisation) =>
      organisation.commit((change) => {
        for (let number = 1; number <= 24; number++) {
          change.run`
            INSERT INTO device_applications (person, device, reason, time, state)
            SELECT id, ${number}, '', unixepoch() - 1000 * ${number}, ${number % 2 ? 1 : 2} FROM people WHERE name = '周若彤'`;
        }
      }),
  });
  const apply = async (reason: string) => {
    await signIn(page, "code145");
    await button(page, "向管理员申请登录新设备").click();
    await page.getByLabel("申请原因").fill(reason);
    await page.getByText("龙天佑").waitFor();
    await button(page, "确定").click();
    await page.getByText("等待管理员审批").waitFor();
  };
  await apply("<b>办公室</b>换了新电脑");

  const { app: other, page: desk } = await signedInBeside(app, "gaoyuanhang");
  await openChat(desk, "ADMIN");
  const card = messages(desk).filter({ hasText: "<b>办公室</b>换了新电脑" });
  await button(card, "拒绝").waitFor();
  await button(card, "申请登录新设备").click();
  await theWindow("申请登录新设备");
  const list = await pageOf(other, "申请登录新设备");
  const rows = list.getByRole("listitem");
  await eventually(async () => {
    await rows.last().scrollIntoViewIfNeeded();
    expect(await rows.count()).toBe(25);
  });
  await button(card, "拒绝").click();
  await rows.first().getByText("已拒绝").waitFor();

  await button(page, "返回登录页").click();
  await apply("又换了");
  await button(rows.first(), "通过").click();
  await rows.first().getByText("已通过").waitFor();
  await messages(desk).filter({ hasText: "又换了" }).getByText("已通过").waitFor();

  await button(page, "返回登录页").click();
  await signIn(page, "code145");
  await frameOf(page, "龙天佑").waitFor();
});
