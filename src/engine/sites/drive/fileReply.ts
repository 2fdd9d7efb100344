import { mkdtemp, open, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { i18n } from "../../../common/translator.ts";
import { readableDriveFile } from "../../drive/files.ts";
import { conclude, Flagged } from "../../message/fileCheck.ts";
import { Expired, moveFile } from "../../message/moving.ts";
import { html } from "../html.ts";
import type { Visitor } from "../signIns.ts";
import { page, type Reply, type Visit } from "../visit.ts";

/**
 * Sends a file for download, to people who have access at this moment. The safety check is done before the first byte
 * is sent.
 */
export async function fileReply(visit: Visit, visitor: Visitor, id: string): Promise<Reply> {
  const { organisation } = visit;
  const known = readableDriveFile(organisation, visitor.person, id);
  const refuse = (reason: string) => ({
    ...page(visit, i18n.t("无法下载"), html`<h1>${reason}</h1>`, visitor),
    status: 403,
  });
  if (!known) return refuse(i18n.t("文件已被删除，或没有下载权限"));

  const { file, name, size } = known;
  const folder = await mkdtemp(join(tmpdir(), "kelvo-drive-"));
  try {
    const path = join(folder, "file");
    const findings = await moveFile(organisation, { way: "out", id: file, path, name, size });
    conclude({ push: () => {} }, { findings, messageId: "", isSend: 0, isAccepted: false });
    const headers = {
      "Content-Type": "application/octet-stream",
      "Content-Length": String(size),
      "Content-Disposition": `attachment; filename*=UTF-8''${encodeURIComponent(name.toWellFormed()).replaceAll("'", "%27")}`,
    };
    // An open file can be read to its end although it was deleted.
    return { headers, body: (await open(path)).createReadStream() };
  } catch (error) {
    if (error instanceof Expired) return refuse(i18n.t("文件已过期"));
    if (error instanceof Flagged) return refuse(i18n.t("文件未通过安全检查"));
    throw error;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
