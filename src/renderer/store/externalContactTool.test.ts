import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import { request } from "../../bridge/ipcBridge.ts";
import { engineAnswers } from "../../bridge/testing/engineAnswers.ts";
import { ExternalOperateType } from "../../common/codes/user.ts";
import { ACTION, CODE } from "../lib/permission/constant.ts";
import { $permission } from "../lib/permission/permission.ts";
import { externalContactTool } from "./externalContactTool.ts";

vi.mock("../../bridge/ipcBridge.ts");

const { doExternalPermissionOperation: operate } = externalContactTool;
const mia = { openId: "mv-1", corpanyId: "12" };
const agree = { ...mia, type: ExternalOperateType.kAgree };
const check = vi.spyOn($permission, "checkPermission");

beforeEach(() => {
  setActivePinia(createPinia());
  vi.mocked(request).mockReset();
  check.mockReset().mockImplementation(async (_, done) => done({ code: CODE.success }));
});

test("a contact is added once, by the permission check, which gets the person", async () => {
  await operate({ ...mia, type: ExternalOperateType.kAdd }, { action: ACTION.addContact });
  expect(check.mock.calls).toMatchObject([[mia, expect.anything()]]);
  expect(request).not.toHaveBeenCalled();
});

test("a request that is not permitted is not sent", async () => {
  check.mockImplementation(async (_, done) => done({ code: CODE.outContactClosed }));
  expect(await operate(agree, { action: ACTION.acceptContact })).toBeUndefined();
  expect(request).not.toHaveBeenCalled();
});

test("an expired authorisation is requested again", async () => {
  const expired = { code: externalContactTool.ErrorCode.authExpired };
  engineAnswers({ "profile/operateExternalUserOrApply": expired });
  expect(await operate(agree, { action: ACTION.acceptContact }, false)).toEqual(expired);
  expect(check.mock.calls).toMatchObject([[{ onlyAuth: true, authExpired: true }, expect.anything()]]);
});
