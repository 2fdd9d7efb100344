/*
 * Answers commands about what the organisation has configured for its clients, and counts uses.
 * Most answers are worked out from policies at each call, so nothing is remembered here.
 * `offeredUpdate` and `countUse` are exported and take what they need as parameters; `countUse`
 * expects the writer of a commit that its caller has opened.
 */
import type { SettingCommands } from "../../bridge/commands/setting.ts";
import type { VersionData } from "../../bridge/update.ts";
import { isOlder } from "../../common/versions.ts";
import type { Context, Handlers } from "../context.ts";
import type { Writer } from "../data/database.ts";
import { policy } from "../profile/policies.ts";
import { lastingAddress, realAddress } from "../sites/addresses.ts";
import { tabAppFor, webWorkbenchFor } from "../workbench/tabs.ts";
import { netStatusOf } from "./network.ts";

type OrganisationCommand =
  | "setting/getAdminConfigUrl"
  | "setting/getPCTabAppInfo"
  | "setting/getPCH5WorkbenchTabInfo"
  | "setting/getUpdateInfo"
  | "restricted/getNetStatus"
  | "restricted/getRestrictedType"
  | "statistic/report"
  | "statistic/reportNetworkLog";

/** Commands about the organisation's settings for clients, and its usage statistics. */
export const organisation: Handlers<Pick<SettingCommands, OrganisationCommand>> = {
  "setting/getAdminConfigUrl": async ({ suffix }, { sites }) => ({
    url: realAddress(lastingAddress("home", suffix), await sites.port()),
  }),

  "setting/getPCTabAppInfo": (_, context) => tabAppFor(context),

  "setting/getPCH5WorkbenchTabInfo": (_, context) => webWorkbenchFor(context),

  "setting/getUpdateInfo": (_, context) => {
    // Fails if the organisation cannot be reached: the values that can still be read may be outdated.
    context.organisation.commit(() => {});
    // Reached only if the commit succeeded, since its error leaves the handler.
    return offeredUpdate(context);
  },

  "restricted/getNetStatus": (_, context) => ({ netStatus: netStatusOf(context) }),

  "restricted/getRestrictedType": (_, { organisation }) => policy(organisation, "restrictions"),

  "statistic/report": ({ reportStringType }, { organisation }) =>
    organisation.commit((change) => countUse(change, reportStringType)),

  "statistic/reportNetworkLog": ({ logType }, { organisation }) =>
    organisation.commit((change) => countUse(change, String(logType))),
};

export function offeredUpdate({ organisation, version }: Context): VersionData {
  const offer = policy(organisation, "update");
  // Without an offer, or if this client is not older than it, the answer carries the client's own
  // version.
  if (!offer || !isOlder(version, offer.version)) return { hasNewVersion: false, version };
  // `hasNewVersion` comes last so that a field of this name in the offer could not override it.
  return { ...offer, hasNewVersion: true };
}

/** Counts a use, without the person's name. */
export function countUse(change: Writer, kind: string): void {
  // The first use of a kind on a day inserts a row with 1, and a third one brings it to 3. This
  // needs day and kind to be unique together in `uses`, or each use would add a row. SQLite's
  // `date('now')` is in UTC, so the day changes at midnight UTC, not local time.
  change.run`
    INSERT INTO uses (day, kind, count)
    VALUES (date('now'), ${kind}, 1) ON CONFLICT DO UPDATE SET count = count + 1`;
}
