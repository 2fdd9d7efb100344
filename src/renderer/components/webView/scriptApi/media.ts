/*
 * Lets a page pick pictures, read them and exchange them with the service, while it only handles
 * local ids. The call's files object turns a path into an id and back, so reading and uploading
 * fail for an id that it cannot resolve. Choosing and downloading both end in grantFile, which
 * registers the file with the view for this frame and visit.
 */
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { failed, ok, type ScriptAnswer, type ScriptCall, type ScriptHost } from "./api.ts";
import { textOf } from "./fields.ts";

const PICTURES = { name: "Images", extensions: ["jpg", "jpeg", "png", "gif"] };

/** Gives the page an address by which only it can show the picture. */
async function grantFile({ files, frame, visit }: ScriptCall, { view }: ScriptHost, path: string): Promise<string> {
  const id = files.idOf(path);
  // Awaited before the id goes back, so that the page does not get an id that the view has yet to
  // hear of.
  await view()?.grantFile({ frame, visit }, id, path);
  return id;
}

/** If the person cancels, the page gets no answer. */
export async function chooseImage(call: ScriptCall, host: ScriptHost): Promise<ScriptAnswer | undefined> {
  const param = { properties: ["openFile" as const, "multiSelections" as const], filters: [PICTURES] };
  const chosen = await ipcInvoke("invoke_dailog", { mothed: "showOpenDialog", param });
  // A missing answer and one without filePaths both count as an empty choice.
  const paths = chosen && "filePaths" in chosen ? chosen.filePaths : [];
  if (paths.length === 0) return undefined;
  return ok({ localIds: await Promise.all(paths.map((path) => grantFile(call, host, path))) });
}

export async function getLocalImgData({ params, files }: ScriptCall): Promise<ScriptAnswer> {
  const path = files.pathOf(params.localId);
  if (!path) return failed();
  const kind = /\.jpe?g$/i.test(path) ? "jpeg" : "png";
  const data = await ipcInvoke("read_chosen_file", path);
  // Applications expect the blank.
  return ok({ localData: `data:image/${kind};base64, ${data}` });
}

export async function upload({ params, files }: ScriptCall): Promise<ScriptAnswer> {
  const path = files.pathOf(params.localId);
  if (!path) return failed();
  const { code, data } = await request("workbench/jsApiUploadMedia", { path });
  return code === 0 && data.mediaId ? ok({ serverId: data.mediaId }) : failed();
}

/**
 * The service's answer holds a file path in mediaId, which becomes a local id before the page gets
 * it.
 */
export async function download(call: ScriptCall, host: ScriptHost): Promise<ScriptAnswer> {
  const meidaId = textOf(call.params.serverId);
  if (!meidaId) return failed();
  const { code, data } = await request("workbench/jsApiDownloadMedia", { meidaId });
  return code === 0 && data.mediaId ? ok({ localId: await grantFile(call, host, data.mediaId) }) : failed();
}
