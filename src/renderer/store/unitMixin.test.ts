import { createPinia, setActivePinia } from "pinia";
import { expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { useUser } from "./modules/User.ts";
import { unitMixin } from "./unitMixin.ts";

vi.mock("../../bridge/ipcBridge.ts");

test.each([
  ["from another unit", true, "South", " · South"],
  ["from one's own unit", true, "North", ""],
  ["of no unit", true, "", ""],
  ["where names tell no units", false, "South", ""],
])("the unit shown after the name of somebody %s", (_, isOn, unitName, text) => {
  setActivePinia(createPinia());
  useUser().setCurrUserInfo({ userId: "1" as UserId, unitName: "North" } as UserRecord);
  useUser().setUnitSwitch(isOn);
  expect(unitMixin.unitName({ unitName })).toBe(text);
});
