import { reactive, ref } from "vue";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { DataOf } from "../../../../bridge/native.ts";
import { ipcRenderToMain } from "../../../../bridge/windowEvent.ts";
import type { WindowParams } from "../../../../bridge/windowParams.ts";
import { UNREACHABLE } from "../../../../common/codes/serverError.ts";
import { inTime } from "../../../../common/inTime.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { readServerForm, type ServerForm, ServerMode, type ServerQuery } from "./serverForm.ts";
import { untouched } from "./untouched.ts";

type Agency = DataOf<"profile/getAgency">;

const NO_AGENCY = "local_agency_name";

/** The settings of the server. `close` closes the window. */
export function useServer({ type, from }: WindowParams["loginSetting"], close: () => void) {
  const form = reactive<ServerForm>({
    mode: type === 1 ? ServerMode.byHand : ServerMode.byDomain,
    domain: "",
    inner: { ip: "", port: "" },
    outer: { ip: "", port: "" },
  });
  const message = useMessage();
  const problem = ref("");
  const isBusy = ref(false);
  /** Details of a server that was entered by hand, for the person to confirm. */
  const found = ref<{ title: string; value: string }[]>([]);
  let agencyBefore: string | undefined;
  let query: ServerQuery = {};

  async function load(): Promise<void> {
    if (type === 1) return;
    const isUntouched = untouched(() => form);
    const { code, data } = await request("profile/getAdminServerConfig");
    if (code !== 0) return;
    agencyBefore = data.agencyName === NO_AGENCY ? "" : data.agencyName;
    if (!isUntouched()) return;
    form.domain = agencyBefore;
    if (data.selectedSetting !== ServerMode.byDomain) {
      form.inner = typed(data.adminAddress, data.adminPort);
      form.outer = typed(data.externalAdminAddress, data.externalAdminPort);
      form.mode = ServerMode.byHand;
    }
  }

  async function save(): Promise<void> {
    if (isBusy.value || found.value.length > 0) return;
    problem.value = "";
    const read = readServerForm(form);
    if ("problem" in read) {
      problem.value = read.problem;
      return;
    }
    query = read;
    if (form.mode === ServerMode.byDomain) return use();
    const agency = await ask({ ...query, isOnlyCheck: true });
    if (!agency) return;
    found.value = rowsOf(agency);
    if (found.value.length === 0) problem.value = t("请输入正确的服务器地址或端口");
  }

  function answerFound(isRight: boolean): void {
    found.value = [];
    if (isRight) use();
  }

  /** Stores the server for all further connections. */
  async function use(): Promise<void> {
    const agency = await ask(query);
    if (!agency) return;
    const { agencyname } = agency;
    request("profile/setLoginServerSelectedSetting", { type: form.mode });
    if (query.useIPPort && agencyname && agencyname !== form.domain)
      request("profile/SetLoginServerAgencyName", { domain: agencyname });
    if (from) ipcRenderToMain("onNetworkSetCompleted", from);
    else if (agencyname !== agencyBefore) {
      await message.clearAccountInfo();
      // The main window ends the session, because that closes this window, maybe before the answer has come.
      ipcRenderToMain("serverChanged");
    }
    close();
  }

  async function ask(args: ServerQuery): Promise<Agency | undefined> {
    isBusy.value = true;
    const answer = await inTime(request("profile/getAgency", args));
    isBusy.value = false;
    if (answer?.code === 0) return answer.data;
    if (!answer || answer.code === UNREACHABLE) problem.value = t("服务器连接失败，请重试");
    else if (form.mode === ServerMode.byHand) problem.value = t("请输入正确的服务器地址或端口");
    else problem.value = reasonOf(answer, t("请输入正确的组织机构域"));
    return undefined;
  }

  return { form, problem, isBusy, found, load, save, answerFound };
}

function typed(ip: string, port: number) {
  return { ip, port: port ? String(port) : "" };
}

function rowsOf({ agencyname, corp_name, corp_full_name }: Partial<Agency>) {
  return [
    { title: t("组织机构域"), value: agencyname ?? "" },
    { title: t("组织简称"), value: corp_name ?? "" },
    { title: t("组织全称"), value: corp_full_name ?? "" },
  ].filter(({ value }) => value);
}
