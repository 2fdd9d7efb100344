/** What other programs write as ids into the organisation's file leads to no other place, on the disk or in a page. */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { ContentType } from "../src/common/codes/message.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { type Change, openOrganisation } from "../src/engine/data/organisation.ts";
import { addFile } from "../src/engine/message/files.ts";
import { post } from "../src/engine/message/posting.ts";
import { organisationIn } from "./app.ts";
import { CHEN, LIN, openChat, TOGETHER } from "./chatting.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signIn } from "./signIn.ts";
import { atSignIn } from "./situations.ts";
import { draw, picture, shows, type Written } from "./written.ts";

/** A folder beside those of the client stands for the person's home. */
const HOME = "home";

const file =
  (id: string, name: string): Written =>
  (change) => {
    const url = addFile(change, name, Buffer.from(name), id);
    const states = { fileState: 0, isFileExpired: false, onlyOnlinePreview: false, canOnlinePreview: false };
    return { contentType: ContentType.FILE, fileId: url, url, path: "", name, size: name.length, ...states };
  };

test("picture ids that are paths write no files elsewhere; files may be named like object properties", async () => {
  const { app, page } = await atSignIn();
  const home = join(app.dataDir, HOME);
  mkdirSync(home);
  writeFileSync(join(home, ".bashrc"), "mine");
  const organisation = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(organisation.close);
  const png = await draw().png().toBuffer();
  const leadingOut = (name: string, id: string): Written => {
    return (change) => {
      addFile(change, name, png, id);
      return { contentType: ContentType.IMAGE, url: id, path: "", name, size: png.length, width: 200, height: 50 };
    };
  };
  const ids = organisation.commit((change: Change) => {
    const type = `png/../../${HOME}/portrait.desktop`;
    change.run`INSERT INTO pictures (address, type, bytes) VALUES ('picture:out', ${type}, ${png})`;
    change.run`UPDATE people SET avatar = 'picture:out' WHERE id = ${CHEN}`;
    const written = [
      leadingOut(".bashrc", `../../../${HOME}`),
      leadingOut("new.desktop", `../../../${HOME}/autostart`),
      file("constructor", "报价.txt"),
      file("__proto__", "合同.txt"),
      picture("last.png", png),
    ];
    const room = roomOf(TOGETHER, LIN);
    return written.map((write) => post(change, { room, sender: CHEN, content: write(change), session: undefined }));
  });
  await signIn(page, "linxiaoyu");
  await openChat(page, TOGETHER);
  const cards = ids.map((id) => page.locator(`[id="markId:${id}"]`));
  await shows(cards.at(-1)!, 200);
  expect(readdirSync(home)).toEqual([".bashrc"]);
  expect(readFileSync(join(home, ".bashrc"), "utf8")).toBe("mine");
  const { data } = await ask(page, "profile/OperationGeneralSetting", { operation: "get" });
  const landed = () => readdirSync(data!.fileDownloadPath);
  await eventually(() => expect(landed()).toEqual(expect.arrayContaining(["报价.txt", "合同.txt"])));
});
