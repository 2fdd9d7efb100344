/*
 * Answers questions about the organisation from its policies, and lets pages ask for news of
 * changed settings. Administrator rights are checked in two ways: one command reports them as a
 * number, the other stops without them.
 */
import type { CorpInfo, CorpInfoName, SettingsCommands } from "../../bridge/commands/profileSettings.ts";
import { AnswerWithFields } from "../answers.ts";
import type { Handlers } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { driveNews } from "../drive/state.ts";
import { adminAddress } from "../sites/tickets.ts";
import { isAdministrator, refuseUnlessAdministrator } from "./devices.ts";
import { configurationNews } from "./news.ts";
import { policy } from "./policies.ts";

type OrganisationCommand =
  "profile/getCorpInfo" | "profile/syncCorpConfig" | "profile/CanLoginAdminBackground" | "message/getAdminUrl";

export const organisationInfo: Handlers<Pick<SettingsCommands, OrganisationCommand>> = {
  "profile/getCorpInfo": ({ corpInfo_key }, { organisation }) => corpInfo(organisation, corpInfo_key),

  "profile/syncCorpConfig": (_, context) => {
    // The answer itself is empty; changes reach the page as separate pushes, those of the
    // configuration before those of the drive.
    for (const push of [...configurationNews(context), ...driveNews(context)]) context.push(push);
  },

  "profile/CanLoginAdminBackground": (_, context) => {
    const result = Number(isAdministrator(context));
    return new AnswerWithFields({ result }, { result });
  },

  "message/getAdminUrl": async (_, context) => {
    // Must stay before adminAddress, so that no address is requested for somebody without the
    // rights.
    refuseUnlessAdministrator(context);
    return { url: await adminAddress(context) };
  },
};

function corpInfo(organisation: Reader, name: CorpInfoName): CorpInfo {
  switch (name) {
    case "noEditFields": {
      const noEditFields = {
        noEditDefaultFields: policy(organisation, "noEditDefaultFields"),
        noEditCustomFields: policy(organisation, "noEditCustomFields"),
      };
      // The two lists appear both at the top level and nested under noEditFields.
      return { ...noEditFields, noEditFields };
    }
    case "waterMarkDisplayField": {
      const waterMarkDisplayFields = policy(organisation, "waterMarkDisplayFields");
      return {
        waterMarkDisplayFields,
        waterMarkDisplayField: waterMarkDisplayFields,
        waterMarkDisplayField_ids: policy(organisation, "waterMarkDisplayField_ids"),
      };
    }
    // This policy's value is already the whole answer, whereas the default case wraps a value
    // under its own name.
    case "chatTitleInfo":
      return policy(organisation, name);
    default:
      return { [name]: policy(organisation, name) };
  }
}
