/*
 * Fills an organisation with example spaces, folders, files and online documents from the table
 * `spaces`. People are named by account there and looked up when the data is written, so entries
 * whose account is unknown are skipped. Order matters: a space comes before its rights and
 * folders, a folder before its files, and the documents last, because they go into the first
 * space.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { Writer } from "../data/database.ts";
import { addFile } from "../message/files.ts";
import { addDocument } from "./documents.ts";
import { addItem } from "./items.ts";
import { DOCUMENT_TYPE } from "./records.ts";
import { LEVEL, ownSpaceOf } from "./rights.ts";

const { download, edit, manage, look } = LEVEL;

interface SampleSpace {
  name: string;
  creator: string;
  /** Levels, by account or id of a department. */
  rights: Record<string, number>;
  folders: Record<string, string[]>;
}

/** 林晓雨 has each level in one of them, and nothing to do with the last. */
const spaces: SampleSpace[] = [
  {
    name: "平台迁移专项",
    creator: "linxiaoyu",
    rights: { linxiaoyu: manage, 170: edit },
    folders: { 方案: ["迁移方案（定稿）.txt", "回退步骤.txt"], 演练记录: ["第二轮演练.txt"] },
  },
  {
    name: "信息化部",
    creator: "shenjiashu",
    rights: { shenjiashu: manage, 120: edit },
    folders: { 值班: ["值班电话.txt"], 周报: [] },
  },
  {
    name: "院办公室发文",
    creator: "fangzhixia",
    rights: { fangzhixia: manage, 110: edit, 100: download },
    folders: { 通知: ["会议室使用须知.txt"] },
  },
  {
    name: "人力资源制度",
    creator: "ouyangjing",
    rights: { ouyangjing: manage, 140: edit, 100: look },
    folders: { 制度: ["休假办法.txt"] },
  },
  {
    name: "财务与采购",
    creator: "jiyunshu",
    rights: { jiyunshu: manage, 150: edit },
    folders: { 预算: ["年度预算.txt"] },
  },
];

const PLAN = "一、目标\n三个月内把现有业务迁到新平台，期间不停服。\n\n二、分工\n方案由专项组负责，各部门配合演练。";
const CONTACTS = "姓名\t职务\t内线\n高远航\t运维工程师\t8210\n江予安\t值班经理\t8211\n许文博\t性能测试工程师\t8205";

/** Adds spaces with different rights and a few documents. Does nothing in an organisation without these people. */
export function addSampleDrive(organisation: Writer): void {
  // An existing value for this key stays as it is.
  organisation.run`INSERT OR IGNORE INTO switches (key, value) VALUES ('isOpenCabora', 'true')`;
  const now = Math.floor(Date.now() / 1000);
  const person = (account: string) =>
    organisation.row<{ id: UserId }>`SELECT id FROM people WHERE account = ${account}`?.id;

  for (const [index, { name, creator, rights, folders }] of spaces.entries()) {
    // The number comes from the place in the table, so a skipped space leaves a gap. The documents
    // below rely on `s.sample1` being the first entry.
    const id = `s.sample${index + 1}`;
    const owner = person(creator);
    if (!owner) continue;
    organisation.run`
      INSERT INTO drive_spaces (id, name, creator, created, position)
      VALUES (${id}, ${name}, ${owner}, ${now}, ${index})`;
    for (const [holder, level] of Object.entries(rights)) {
      // Keys made only of digits are department ids and stay text, which is how `levelAt` compares
      // them. Other keys are accounts.
      const known = /^\d+$/.test(holder) ? holder : person(holder);
      if (!known) continue;
      organisation.run`
        INSERT INTO drive_rights (place, holder, level, given) VALUES (${id}, ${known}, ${level}, ${now})`;
    }
    for (const [title, files] of Object.entries(folders)) {
      // At the top level the space's id serves as the parent. The returned id then becomes the
      // parent of the files.
      const folder = addItem(organisation, owner, { space: id, folder: id }, { kind: "folder", name: title }, now);
      for (const file of files) {
        // The content is the title and a newline: "回退步骤.txt" gives four characters of three bytes
        // plus one, so `size` is 13.
        const bytes = Buffer.from(`${file.replace(/\.txt$/, "")}\n`);
        const item = {
          kind: "file",
          name: file,
          size: bytes.length,
          file: addFile(organisation, file, bytes),
        } as const;
        addItem(organisation, owner, { space: id, folder }, item, now);
      }
    }
  }

  const lin = person("linxiaoyu");
  const chen = person("chenzhiyuan");
  // The first space was created by `linxiaoyu`, so once `lin` is found, `s.sample1` exists as
  // well.
  if (!lin || !chen) return;
  const project = { space: "s.sample1", folder: "s.sample1" };
  const plan = addDocument(
    organisation,
    lin,
    project,
    { type: DOCUMENT_TYPE.text, title: "迁移计划", text: PLAN },
    now,
  );
  const contacts = { type: DOCUMENT_TYPE.sheet, title: "割接当晚联系人", text: CONTACTS };
  const sheet = addDocument(organisation, chen, project, contacts, now);
  // A person's own space needs no row in `drive_spaces` or `drive_rights`: `levelAt` derives the
  // level from the id.
  const own = { space: ownSpaceOf(lin), folder: ownSpaceOf(lin) };
  addDocument(
    organisation,
    lin,
    own,
    { type: DOCUMENT_TYPE.text, title: "述职提纲", text: "一、今年做了什么" },
    now - 60,
  );
  // `documentsOf` lists by visits, so each of the two gets the other's document in their list,
  // opened one and two hours ago.
  organisation.run`
    INSERT INTO document_visits (person, document, opened)
    VALUES (${chen}, ${plan}, ${now - 3600}), (${lin}, ${sheet}, ${now - 7200})`;
}
