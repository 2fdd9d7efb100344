import type { DepartmentId, UserRecord } from "../../bridge/people.ts";
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { currentContactApi } from "../lib/contactApi.ts";
import { getSwitch } from "../lib/switches.ts";
import { useUser } from "./modules/User.ts";

type Person = Partial<Pick<UserRecord, "unitName">>;

/**
 * Some organisations are divided into units. There, names are followed by the unit if it is another one than the
 * viewer's own.
 */
export const unitMixin = {
  isUnitDivision: (): Promise<boolean> => currentContactApi.isUnitDivision(useUser().currUserInfo.userId),
  getCurrUserUnitId: (): Promise<DepartmentId | null> =>
    currentContactApi.getCurrUserUnitId(useUser().currUserInfo.userId),

  /** Read at the start, so that lists need not wait for it. */
  async isOpenUnitSwitch(): Promise<boolean> {
    const isOpen = Boolean(await getSwitch(FeatureSwitchKey.qz247_government));
    useUser().setUnitSwitch(isOpen);
    return isOpen;
  },
  getIsOpenUnitSwitch: (): boolean => useUser().isOpenUnitSwitch,

  isShowUnit({ unitName }: Person): boolean {
    const { isOpenUnitSwitch, currUserInfo } = useUser();
    return isOpenUnitSwitch && Boolean(unitName) && unitName !== currUserInfo.unitName;
  },

  /** The text behind a name. */
  unitName: (user: Person): string => (unitMixin.isShowUnit(user) ? ` · ${user.unitName}` : ""),
};
