import type { ResultOf } from "../../bridge/native.ts";
import { ErrorCode } from "../../common/codes/serverError.ts";
import type { CheckParams } from "../lib/permission/checker.ts";
import { ACTION, CODE } from "../lib/permission/constant.ts";
import { $permission } from "../lib/permission/permission.ts";
import { useContact } from "./modules/Contact.ts";

type Operation = Parameters<ReturnType<typeof useContact>["doExternalConatctOperation"]>[0];
type Outcome = ResultOf<"profile/operateExternalUserOrApply">;
type OnChecked = (isAllowed: boolean) => void;

/** People of other companies, and their applications. */
export const externalContactTool = {
  /** For this code callers show no error, because the person is already being asked to authorise again. */
  ErrorCode,

  /** Nothing when the operation is not allowed; the person has been told why. */
  async doExternalPermissionOperation(
    operation: Operation,
    params: CheckParams,
    needsCheck = true,
    callback?: OnChecked,
  ): Promise<Outcome | undefined> {
    if (params.action === ACTION.addContact) {
      // The last step of the permission check has already sent the application.
      const { openId = params.openId, corpanyId } = operation;
      if (needsCheck) await externalContactTool.doExternalCheckPermission({ ...params, openId, corpanyId }, callback);
      return undefined;
    }
    if (needsCheck && !(await externalContactTool.doExternalCheckPermission(params, callback))) return undefined;
    const result = await useContact().doExternalConatctOperation({ ...operation, reason: operation.reason ?? "" });
    if (result.code === ErrorCode.authExpired) {
      const renewal = { action: ACTION.externalChat, onlyAuth: true, authExpired: true };
      externalContactTool.doExternalCheckPermission(renewal, callback);
    }
    return result;
  },

  doExternalCheckPermission(params: CheckParams, callback?: OnChecked): Promise<boolean> {
    return new Promise((resolve) => {
      $permission.checkPermission(params, ({ code }) => {
        resolve(code === CODE.success);
        callback?.(code === CODE.success);
      });
    });
  },
};
