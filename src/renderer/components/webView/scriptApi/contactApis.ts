/*
 * Lets a page have people or departments picked, and show the profile card of a person. Both ways
 * start with the id of the site's application, because pages name people by ids of their
 * application while the client uses its own. For the picker, `wrongIn` checks the parameters,
 * `optionsFor` translates them together with the earlier choices, and `named` translates the
 * result back. Ids that cannot be translated back are passed on as the client's own.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import type { DepartmentRecord } from "../../../../bridge/people.ts";
import type { Choice, MemberPickerOptions, MemberPickerResult } from "../../../../bridge/selectors.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import { currentContactApi } from "../../../lib/contactApi.ts";
import { t } from "../../../lib/translator.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useUser } from "../../../store/modules/User.ts";
import { getUserAllDepartmentChains } from "../../../store/modules/user/departments.ts";
import { openCard } from "../../profileCard/openCard.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textOf } from "./fields.ts";
import { idsIn, peopleCalled } from "./people.ts";
import { askForPeople } from "./questions.ts";

type Params = ScriptCall["params"];

/**
 * The limit of the picker when the page gives no usable number.
 */
const MOST = 5000;

/** Lets the person pick people and departments. The page gets the ids that its application uses. */
export async function selectEnterpriseContact(call: ScriptCall, host: ScriptHost): Promise<ScriptAnswer> {
  const { params, origin } = call;
  const agentId = await host.agents.idFor(origin);
  if (agentId === undefined) return failed("need_agent_config");
  // Checked before the picker's options are built, which rely on it: they treat each mode other
  // than "single" as "multi".
  const wrong = wrongIn(params);
  if (wrong) return failed(`parameter ${wrong} error`);
  const picked = await askForPeople(call, host, await optionsFor(params, agentId));
  return picked ? ok({ result: await named(picked, agentId) }) : { status: "cancel" };
}

/**
 * `type` has to be a list. The plain text "user" selects neither kind and is reported as an error
 * in `type`.
 */
const kindsIn = ({ type }: Params) => ({
  users: Array.isArray(type) && type.includes("user"),
  departments: Array.isArray(type) && type.includes("department"),
});

/**
 * Gives the name of the first parameter that is wrong, or nothing. The numbers are compared
 * strictly, so "0" is an error where 0 is expected.
 */
function wrongIn(params: Params): string | undefined {
  const { fromDepartmentId, mode, selectedUserIds, selectedDepartmentIds, includeExternalContact = 0 } = params;
  const { users, departments } = kindsIn(params);
  const isSingle = mode === "single";
  if (fromDepartmentId !== 0 && fromDepartmentId !== -1) return "fromDepartmentId";
  if (!isSingle && mode !== "multi") return "mode";
  if (!users && !departments) return "type";
  // Each list may hold one entry in single mode. One person together with one department passes
  // here; `optionsFor` then keeps the department.
  if (isSingle && (idsIn(selectedUserIds).length > 1 || idsIn(selectedDepartmentIds).length > 1)) return "mode";
  return includeExternalContact === 0 || includeExternalContact === 1 ? undefined : "includeExternalContact";
}

async function optionsFor(params: Params, agentId: number): Promise<MemberPickerOptions> {
  const { fromDepartmentId, mode, maxSelectCount, includeExternalContact, canEditDefaultValues } = params;
  const { users, departments } = kindsIn(params);
  const partyIds = departments ? idsIn(params.selectedDepartmentIds) : [];
  // Single mode has room for one choice, so a chosen department displaces a chosen person. In
  // multi mode both lists stay.
  const userIds = users && !(mode === "single" && partyIds.length > 0) ? idsIn(params.selectedUserIds) : [];
  const isEditable = canEditDefaultValues !== false;
  // "20" and 20 both give 20. A missing or unreadable value gives NaN and so 0, which means the
  // default limit and no text about it.
  const most = Number.parseInt(textOf(maxSelectCount), 10) || 0;
  const fromSelfDepartment = fromDepartmentId === -1;
  // The first chain of departments is used, even if the person belongs to several. For 0 nothing
  // is fetched and `chain` stays undefined.
  const [chain] = fromSelfDepartment ? await getUserAllDepartmentChains(useUser().currUserInfo.userId!) : [];
  return {
    notforconversation: false,
    mode: mode === "single" ? "single" : "multi",
    canSelectDepartment: departments,
    canSelectUser: users,
    maxSelectCount: most || MOST,
    ...(most && { maxSelectCountTips: appHelper.stringFormat(limitFor(users, departments), [most]) }),
    isDefaultEditable: isEditable,
    // Whoever was chosen before can be taken out again.
    allowSubmitSelectNone: isEditable && userIds.length + partyIds.length > 0,
    defaultNotEditableShowRight: !isEditable,
    defaultCheckedUsers: await choicesCalled(userIds, agentId),
    defaultCheckedDepartments: await departmentsCalled(partyIds, agentId),
    excludeExternalContact: !users || includeExternalContact !== 1,
    fromSelfDepartment,
    selfDepartments: chain?.departmentIds,
  };
}

function limitFor(users: boolean, departments: boolean): string {
  if (!departments) return t("最多可以选择{0}个成员");
  return users ? t("最多选择{0}个成员/部门") : t("最多可以选择{0}个部门");
}

/**
 * With no ids the exchange is skipped. People whom the exchange does not return are missing from
 * the earlier choices, without an error.
 */
async function choicesCalled(userIds: string[], agentId: number): Promise<Choice[]> {
  const ids = userIds.length > 0 ? (await peopleCalled({ userIds }, agentId)).userIds : [];
  const people = await userPool.getsByUserIdArr(ids, { arraytype: true });
  return people.map((userInfo) => ({ userId: userInfo.userId, id: userInfo.userId, userInfo }));
}

async function departmentsCalled(partyIds: string[], agentId: number): Promise<DepartmentRecord[]> {
  if (partyIds.length === 0) return [];
  const { code, data } = await request("profile/exchangeUserId2Vid", { partyIds, ...(agentId && { agentId }) });
  // The answer is a list of records from the page's id to the client's; only the values matter
  // here. A failed request gives no earlier departments, and the picker opens all the same.
  const ids = code === 0 ? data.partyId2DepartmentId.flatMap((pair) => Object.values(pair)) : [];
  return currentContactApi.getDepartmentsByIds(ids.map(Number));
}

/** Uses the application's own ids, where it has some. */
async function named(picked: MemberPickerResult, agentId: number) {
  // The picker can answer with a plain list or with two lists. In a plain one, records without a
  // `userId` are left out, and no departments are reported.
  const { selectedUsers, selectedDepartments } = Array.isArray(picked)
    ? { selectedUsers: picked.filter((record) => "userId" in record), selectedDepartments: [] }
    : picked;
  const userIds = selectedUsers.map(({ userId }) => userId);
  const departmentIds = selectedDepartments.map(({ departmentId }) => departmentId);
  // An id of 0 is left out of the requests, as spreading 0 adds no field.
  const agent = agentId && { agentId };
  const [people, users, departments] = await Promise.all([
    userPool.getsByUserIdArr(userIds),
    request("profile/exchangeVid2UserId", { userIds, ...agent }),
    request("profile/exchangeVid2UserId", { departmentIds, ...agent }),
  ]);
  // Merges a list of small records into one table: `[{ a: "x" }, { b: "y" }]` becomes `{ a: "x",
  // b: "y" }`. A failed request leaves the table empty, so the lookups below fall back to the
  // client's own ids.
  const userNames = Object.assign({}, ...((users.code === 0 && users.data.userId2ZorbinUserId) || []));
  const partyIds = Object.assign({}, ...((departments.code === 0 && departments.data.departmentId2PartyId) || []));
  return {
    departmentList: selectedDepartments.map(({ departmentId: id, name }) => ({ id: partyIds[id] ?? id, name })),
    userList: selectedUsers.map(({ userId, name }) => ({
      id: userNames[userId] ?? userId,
      isExternal: false,
      name,
      avatar: people[userId]?.avatarUrl ?? "",
    })),
  };
}

const PERSON = 1;

/**
 * Shows the card at the pointer. The position is read before the other requests, since the pointer
 * may move while they run.
 */
export async function openUserProfile(call: ScriptCall, { agents }: ScriptHost): Promise<ScriptAnswer> {
  const { params, origin, isThere } = call;
  // The page was just clicked, so the pointer tells the place for the card.
  const { x, y } = await ipcInvoke("get_screen_point");
  const agentId = await agents.idFor(origin);
  const userId = textOf(params.userid);
  if (agentId === undefined || params.type !== PERSON || !userId) return failed();
  const [id] = (await peopleCalled({ userIds: [userId] }, agentId)).userIds;
  const person = id && (await userPool.getByUserId(id));
  // Asked after all the waiting: the view may show another page by now, and the card would appear
  // over that.
  if (!person || !isThere()) return failed();
  // The card needs a place within the window, so the window's own position is subtracted. With the
  // pointer at 500 and the window at 200, `clientX` is 300.
  const at = { screenX: x, screenY: y, clientX: x - screenX, clientY: y - screenY };
  openCard(new MouseEvent("click", at), person);
  return ok();
}
