import { createHash } from "node:crypto";
import type { MessageId } from "../../bridge/ids.ts";
import type { FileFindings, MessageFields } from "../../bridge/message.ts";
import { FileVerdict } from "../../common/codes/message.ts";
import { i18n } from "../../common/translator.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { switchValue } from "../data/switches.ts";

/** Words for which the organisation checks files. A rule blocks a file (2) or warns of it (3). */
export const fileRuleTable = `
  CREATE TABLE file_rules (
    kind TEXT NOT NULL CHECK (kind IN ('word', 'sha256')), -- a word in a file's name or text, or the hash of a bad file
    pattern TEXT NOT NULL CHECK (pattern <> ''),
    verdict INTEGER NOT NULL CHECK (verdict IN (2, 3)),
    info TEXT NOT NULL DEFAULT '',
    PRIMARY KEY (kind, pattern)
  ) STRICT, WITHOUT ROWID;`;

interface Rule {
  kind: "word" | "sha256";
  pattern: string;
  verdict: 2 | 3;
  info: string;
}

/** Checks a file part by part while it is transferred. */
export interface FileCheck {
  read(part: Uint8Array): void;
  findings(): FileFindings;
}

export const isCheckOn = (organisation: Reader): boolean => switchValue(organisation, "isOpenFileCheck") === true;

const has = ({ virusState, dlpState }: FileFindings, verdict: number): boolean =>
  virusState === verdict || dlpState === verdict;

/** Undefined if the organisation does not check files. */
export function beginCheck(organisation: Reader, name: string): FileCheck | undefined {
  if (!isCheckOn(organisation)) return undefined;
  const rules = organisation.rows<Rule>`SELECT kind, pattern, verdict, info FROM file_rules ORDER BY verdict`;
  const words = rules.filter(({ kind }) => kind === "word");
  const longest = Math.max(0, ...words.map(({ pattern }) => pattern.length));
  const hash = createHash("sha256");
  const found = new Set<Rule>();
  let decoder: TextDecoder | undefined;
  let isBegun = false;
  /** The end of the last part, because a word may continue in the next one. */
  let rest = "";

  function search(text: string): void {
    const lower = text.toLowerCase();
    for (const word of words) if (lower.includes(word.pattern.toLowerCase())) found.add(word);
  }

  search(name);
  return {
    read(part) {
      hash.update(part);
      if (!isBegun && words.length > 0) decoder = decoderOf(part);
      isBegun = true;
      if (!decoder) return;
      const text = rest + decoder.decode(part, { stream: true });
      search(text);
      rest = text.slice(-longest);
    },
    findings() {
      const sum = hash.digest("hex");
      const virus = rules.find(({ kind, pattern }) => kind === "sha256" && pattern.toLowerCase() === sum);
      // Blocking rules come before those that only warn.
      const word = words.find((rule) => found.has(rule));
      return {
        virusState: virus?.verdict ?? FileVerdict.passed,
        virusInfo: virus ? virus.info || virus.pattern : "",
        dlpState: word?.verdict ?? FileVerdict.passed,
        dlpInfo: word ? word.info || i18n.t("含有“{a}”", { a: word.pattern }) : "",
      };
    },
  };
}

/** Plain text is UTF-8 or, from older programs, GB 18030. Files with zero bytes are no text. */
function decoderOf(start: Uint8Array): TextDecoder | undefined {
  if (start.includes(0)) return undefined;
  try {
    new TextDecoder("utf-8", { fatal: true }).decode(start, { stream: true });
    return new TextDecoder("utf-8");
  } catch {
    return new TextDecoder("gb18030");
  }
}

/** Thrown when the check stops a transfer. */
export class Flagged extends Error {
  readonly findings: FileFindings;

  constructor(findings: FileFindings) {
    super("The safety check has found something");
    this.findings = findings;
  }
}

interface Checked {
  findings: FileFindings | undefined;
  messageId: MessageId | "";
  isSend: 0 | 1;
  /** The person has seen the warning and wants the file all the same. */
  isAccepted: boolean;
}

/** Tells pages the result, and throws if the file may not be transferred. */
export function conclude({ push }: Pick<Context, "push">, { findings, messageId, isSend, isAccepted }: Checked): void {
  if (!findings) return;
  const tell = (findings: FileFindings) =>
    messageId && push({ eventName: "file/fileCheckState", eventData: { messageId, isSend, ...findings } });
  tell(nothingFound(FileVerdict.running));
  const isStopped = has(findings, FileVerdict.blocked) || (has(findings, FileVerdict.warning) && !isAccepted);
  tell(isStopped ? findings : nothingFound(FileVerdict.passed));
  if (isStopped) throw new Flagged(findings);
}

const nothingFound = (state: number): FileFindings => ({
  virusState: state,
  virusInfo: "",
  dlpState: state,
  dlpInfo: "",
});

const isWarning = (findings: FileFindings) => !has(findings, FileVerdict.blocked);

/** Whether there was only a warning, which the person can accept. */
export const isOnlyWarned = (error: unknown): boolean => error instanceof Flagged && isWarning(error.findings);

/**
 * Messages that the check has stopped, until they are sent again. They are forgotten when the client ends, and then
 * checked anew.
 */
const stopped = new Map<MessageId, FileFindings>();

export function noteStopped(id: MessageId, error: unknown): void {
  if (error instanceof Flagged) stopped.set(id, error.findings);
}

/** Sending a file again after a warning accepts the warning. */
export function beginAgain(id: MessageId): { isAccepted: boolean } {
  const findings = stopped.get(id);
  stopped.delete(id);
  return { isAccepted: findings !== undefined && isWarning(findings) };
}

/** The fields by which a message shows the result of the check. */
export function verdictOf(id: MessageId): Partial<MessageFields> {
  const findings = stopped.get(id);
  if (!findings) return {};
  const type = isWarning(findings) ? FileVerdict.warning : FileVerdict.blocked;
  return {
    checkFileResultType: type,
    checkFileResultInfo: findings.virusState === type ? findings.virusInfo : findings.dlpInfo,
    checkFileResultDetail: findings,
  };
}
