import type { CaboraAuth } from "../../bridge/drive.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import { ContentType } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import { WorkbenchAppId } from "../../common/workbench.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import { departmentsWithin, membersOf } from "../profile/departments.ts";
import { sayAsApp } from "../workbench/speaking.ts";
import { documentWith } from "./documents.ts";
import { removeItem } from "./items.ts";
import { documentAddress, FOLDER, itemWith } from "./records.ts";
import { grant, LEVEL, levelAt, mayEdit, mayLook } from "./rights.ts";

/* Actions of the drive's pages that are no commands of the client. */

interface Sharing {
  people: readonly UserId[];
  /** Including the departments below them. */
  departments: readonly DepartmentId[];
  level: CaboraAuth;
}

/** Members of a large department are told in parts, so that other changes do not have to wait long. */
const TOLD_AT_ONCE = 200;

/** Gives others access and sends each of them a card. Only for people who manage the place. */
export function share(organisation: Organisation, me: UserId, place: string, { people, departments, level }: Sharing) {
  const item = organisation.commit((change) => {
    const found = itemWith(change, place);
    // The folder only lists the document: its rights belong to the document itself.
    const shared = found?.docId || place;
    if (!found || [place, shared].some((one) => levelAt(change, me, one) !== LEVEL.manage)) {
      throw new Refusal(FAILED, i18n.t("没有访问权限"));
    }
    for (const holder of [...people, ...departments]) grant(change, shared, String(holder), level);
    return found;
  });
  const { fileId, spaceId, fatherId, fileType, name: row2 } = item;
  const row1 = `${nameOf(organisation, me)}与你共享`;
  const destId = fileType === FOLDER ? fileId : fatherId;
  const content = { row1, row2, row3: "点击查看", fileId, spaceId, destId };
  const wording = {
    "cabora.row1": { text: "{name}与你共享", person: me },
    "cabora.row3": { text: content.row3 },
  };
  const within = departments.flatMap((id) => departmentsWithin(organisation, id));
  const told = [...new Set([...people, ...membersOf(organisation, within)])].filter((person) => person !== me);
  for (let next = 0; next < told.length; next += TOLD_AT_ONCE) {
    const some = told.slice(next, next + TOLD_AT_ONCE);
    organisation.commit((change) =>
      sayAsApp(
        change,
        WorkbenchAppId.cabora,
        some,
        { contentType: ContentType.kZOQCloudDiskMessageV2, cabora: content },
        wording,
      ),
    );
  }
}

/** Tells people that they were mentioned in a document. People without access see its title, and can ask for access. */
export function mention(
  organisation: Organisation,
  me: UserId,
  id: string,
  people: readonly UserId[],
  content: string,
) {
  organisation.commit((change) => {
    const document = documentWith(change, id);
    if (!document || !mayLook(levelAt(change, me, id))) throw new Refusal(FAILED, i18n.t("没有访问权限"));
    const { name, avatar } = change.row<{ name: string; avatar: string }>`
      SELECT name, avatar FROM people WHERE id = ${me}`!;
    const card = {
      contentType: ContentType.kDocAssistantAtCard,
      vid: me,
      userName: name,
      userAvator: avatar,
      title: `在“${document.title}”中提到了你`,
      content,
      docUrl: documentAddress(document.id, document.type, document.shareCode),
    } as const;
    const wording = {
      title: { text: "在“{a}”中提到了你", values: { a: document.title } },
      userName: { text: "{name}", person: me },
    };
    sayAsApp(change, WorkbenchAppId.notaro, people, card, wording);
  });
}

/** Deletes an item and everything below it. Messages that refer to it show that it was deleted. */
export function remove(organisation: Organisation, me: UserId, place: string): void {
  organisation.commit((change) => {
    if (!itemWith(change, place)) return; // a colleague was quicker
    if (!mayEdit(levelAt(change, me, place))) throw new Refusal(FAILED, i18n.t("没有编辑权限"));
    removeItem(change, place);
  });
}

const nameOf = (organisation: Reader, person: UserId) =>
  organisation.row<{ name: string }>`SELECT name FROM people WHERE id = ${person}`!.name;
