/*
 * Joins the handler groups of the neighbouring modules into one table from command name to
 * handler. It adds no behaviour of its own, and the type annotation checks the result against
 * ProfileCommands.
 */
import type { ProfileCommands } from "../../bridge/commands/profile.ts";
import type { Handlers } from "../context.ts";
import { passwordCommands } from "./changePassword.ts";
import { binding, identityChecks, realName } from "./checks.ts";
import { deviceApplications } from "./devices.ts";
import { directory } from "./directory.ts";
import { editing } from "./editing.ts";
import { external } from "./external.ts";
import { favourites } from "./favourites.ts";
import { organisationInfo } from "./organisationInfo.ts";
import { people } from "./people.ts";
import { cloudService, permissions } from "./permissions.ts";
import { presence } from "./presence.ts";
import { search } from "./search.ts";
import { server } from "./server.ts";
import { settings } from "./settings.ts";
import { signInCommands } from "./signInCommands.ts";
import { units } from "./units.ts";
import { webIds } from "./webIds.ts";

/**
 * If two groups define the same command, the later spread wins silently. A command's prefix does
 * not tell its group: deviceApplications also brings in two that begin with "message/".
 */
export const profile: Handlers<ProfileCommands> = {
  ...server,
  ...signInCommands,
  ...passwordCommands,
  ...binding,
  ...identityChecks,
  ...realName,
  ...deviceApplications,
  ...people,
  ...search,
  ...editing,
  ...webIds,
  ...directory,
  ...units,
  ...favourites,
  ...external,
  ...permissions,
  ...cloudService,
  ...settings,
  ...organisationInfo,
  ...presence,
};
