import type { TabApp, WebWorkbench } from "../../bridge/commands/setting.ts";
import type { Context } from "../context.ts";
import { pictureFile } from "../profile/pictures.ts";
import { policy } from "../profile/policies.ts";
import { mayUse } from "./users.ts";

/** The application that has a tab of its own in the main window. Empty for people who may not use it. */
export function tabAppFor(context: Context): TabApp {
  const { organisation, me } = context;
  // The stored value may lack fields.
  const { select_icon = "", default_icon = "", ...set } = policy(organisation, "tabApp");
  return {
    ...set,
    show: set.show && mayUse(organisation, me, Number(set.appId)),
    select_icon: pictureFile(context, select_icon),
    default_icon: pictureFile(context, default_icon),
  };
}

/** A page that replaces the workbench. Empty for people who may not use it: they get the client's own. */
export function webWorkbenchFor({ organisation, me }: Context): WebWorkbench {
  const set = policy(organisation, "webWorkbench");
  return mayUse(organisation, me, Number(set.appId)) ? set : { appId: "", content_url: "" };
}
