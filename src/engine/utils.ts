/*
 * Answers small requests from pages: the choice of a test environment, the time format, stopping a
 * task, looking up a path and rewriting an address. What may be chosen or rewritten comes from the
 * organisation's policies, while the chosen environment is kept as a fact of this installation.
 * Setting it is checked against the same list that pages are offered.
 */
import type { UtilsCommands } from "../bridge/commands/utils.ts";
import { i18n } from "../common/translator.ts";
import { AnswerWithFields, Refusal } from "./answers.ts";
import type { Handlers } from "./context.ts";
import { desktopClock } from "./desktopClock.ts";
import { forget, recall, remember } from "./profile/facts.ts";
import { endRequest } from "./profile/phone.ts";
import { policy } from "./profile/policies.ts";
import { downloadFolderOf } from "./profile/settings.ts";
import { abortDownload } from "./setting/updateDownload.ts";

const UNKNOWN = 404;

export const utils: Handlers<UtilsCommands> = {
  "utils/getDocker": (_, { organisation }) => ({ dockerList: policy(organisation, "testEnvironments") }),

  "utils/getCurrentDocker": (_, { installation }) => ({ docker: recall(installation, "testEnvironment") ?? {} }),

  "utils/setDocker": ({ dockerId }, { installation, organisation }) => {
    const chosen = policy(organisation, "testEnvironments").find((known) => known.dockerId === dockerId);
    // An id that is not in the list is refused before anything is stored, so the earlier choice
    // stays. An empty id that matches no entry passes and clears the choice.
    if (dockerId && !chosen) throw new Refusal(UNKNOWN, i18n.t("操作失败"));
    if (chosen) remember(installation, "testEnvironment", chosen);
    else forget(installation, "testEnvironment");
  },

  "utils/getTimeformat": async () => ({ timeformat: await desktopClock() }),

  "utils/abortTask": ({ taskId }, context) => {
    abortDownload(taskId);
    // Both calls get the same id, whichever kind of task it belongs to; here it is needed as a
    // number.
    endRequest(context, Number(taskId));
  },

  "utils/lookUpPath": ({ path }, context) => {
    const { installation, me } = context;
    const known =
      installation.row`SELECT 1 FROM local_files WHERE path = ${path} AND owner = ${me}` ??
      installation.row`SELECT 1 FROM outgoing_files WHERE path = ${path}`;
    return { downloadFolder: downloadFolderOf(context), isOfMessage: known !== undefined };
  },

  "utils/replaceAdminIpOrDomainForExternal": ({ url }, { organisation }) => {
    const outer = policy(organisation, "outer");
    const address = URL.parse(url);
    // An address that cannot be parsed gives null and so has no host name to match; it goes back
    // as it came, like one of another host.
    if (address?.hostname !== policy(organisation, "inner").ip) return new AnswerWithFields({ url }, undefined);
    address.hostname = outer.ip;
    // Path and query stay. The URL class drops a port that is the default of the scheme, so 443
    // does not appear in an https address.
    address.port = String(outer.port);
    return new AnswerWithFields({ url: address.href }, undefined);
  },
};
