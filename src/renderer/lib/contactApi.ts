import type { UserId } from "../../bridge/ids.ts";
import { request } from "../../bridge/ipcBridge.ts";
import type { DepartmentId, DepartmentRecord } from "../../bridge/people.ts";
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { forceGetSwitch, getSwitch } from "./switches.ts";

/** How the directory is asked: organisations that are divided into units have commands of their own. */
export interface ContactApi {
  /** Whether the person belongs to a unit. */
  isUnitDivision(userId?: UserId): Promise<boolean>;
  getCurrUserUnitId(userId?: UserId): Promise<DepartmentId | null>;
  getDepartmentInfo(id: DepartmentId, needSuperiorDept?: boolean): Promise<DepartmentRecord | undefined>;
  /** In the order asked, without those that cannot be read. */
  getDepartmentsByIds(ids: DepartmentId[]): Promise<DepartmentRecord[]>;
}

const classic: ContactApi = {
  async isUnitDivision(userId) {
    const { code, data } = await request("profile/hasUnitOrAdminDivisionByUser", { userId: userId ?? "" });
    return code === 0 && data.res;
  },

  async getCurrUserUnitId(userId) {
    if (!(await classic.isUnitDivision(userId))) return null;
    const { code, data } = await request("profile/getLoginUserMainUnitId");
    return code === 0 ? data.departmentId : null;
  },

  async getDepartmentInfo(departmentId, needSuperiorDept = false) {
    const { code, data } = await request("profile/getDepartmentInfo", { departmentId, needSuperiorDept });
    return code === 0 ? data : undefined;
  },

  async getDepartmentsByIds(ids) {
    const departments = await Promise.all(ids.map((id) => classic.getDepartmentInfo(id)));
    return departments.filter((department) => department !== undefined);
  },
};

const byUnits: ContactApi = {
  isUnitDivision: async () => (await byUnits.getCurrUserUnitId()) !== null,

  async getCurrUserUnitId() {
    const { code, data } = await request("profile/bigarchGetMainUnit");
    return code === 0 ? data.department.departmentId : null;
  },

  getDepartmentInfo: async (id) => (await byUnits.getDepartmentsByIds([id]))[0],

  async getDepartmentsByIds(departmentIds) {
    const { code, data } = await request("profile/bigarchBatchGetParty", { departmentIds });
    return code === 0 ? data.departments : [];
  },
};

export let currentContactApi = classic;

/** After the sign-in, and whenever the organisation may have changed its structure. */
export async function initContactApi(): Promise<void> {
  currentContactApi = (await getSwitch(FeatureSwitchKey.qz254_unit_arch)) ? byUnits : classic;
}

/** The same, for who cannot trust what the main window has kept. */
export async function reinitContactApi(): Promise<void> {
  await forceGetSwitch(FeatureSwitchKey.qz254_unit_arch);
  await initContactApi();
}
