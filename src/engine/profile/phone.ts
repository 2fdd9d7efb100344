import { createHash, randomBytes, randomUUID } from "node:crypto";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { renderSVG } from "uqr";
import type { UserId } from "../../bridge/ids.ts";
import { customizationConfig } from "../../common/customizationConfig.ts";
import { i18n } from "../../common/translator.ts";
import { placeIn } from "../../fileSystem/places.ts";
import { Refusal, UNREACHABLE } from "../answers.ts";
import type { Context } from "../context.ts";
import type { Reader, Version } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import { freshAddress, lastingAddress, realAddress, SITES } from "../sites/addresses.ts";
import { accountOf } from "./accounts.ts";
import { recall } from "./facts.ts";
import { policy } from "./policies.ts";

/**
 * Sign-ins that wait to be allowed by phone. Only a fingerprint of the code is stored, so nobody can use it by reading
 * the file.
 */
export const phoneRequestTable: Version = {
  tables: `
    CREATE TABLE phone_requests (
      fingerprint TEXT PRIMARY KEY,
      computer TEXT NOT NULL,
      /** Who is asked, or has scanned the code. Empty as long as it can be anybody. */
      person TEXT NOT NULL,
      /** In seconds. */
      runs_out INTEGER NOT NULL
    ) STRICT, WITHOUT ROWID;`,
  fill(organisation) {
    organisation.run`INSERT INTO policies (key, value) VALUES ('loginCodeSeconds', '120')`;
    organisation.run`UPDATE policies SET value = json_set(value, '$.qrcode', json('true')) WHERE key = 'loginType'`;
  },
};

/** The sign-in by phone for which this client waits. There is one at a time. */
export interface PhoneRequest {
  fingerprint: string;
  taskId: number;
  /** Path of the picture with the code. Missing if a known phone was asked. */
  picture?: string;
  end: NodeJS.Timeout;
}

let taskCount = 0;

/** Shows a code that anybody can scan. */
export async function showLoginCode(context: Context): Promise<{ taskId: number }> {
  const { dataDir, push } = context;
  const folder = join(dataDir, "sign-in");
  const picture = placeIn(folder, `${randomUUID()}.svg`);
  const { address, taskId } = await request(context, "", picture);
  mkdirSync(folder, { recursive: true });
  writeFileSync(picture, renderSVG(address, { border: 1 }), { mode: 0o600 });
  push({ eventName: "profile/qrcodeLogin", eventData: { code: 0, imagePath: picture } });
  return { taskId };
}

/**
 * The person who last signed in here by phone, if their phone is still signed in. They can be asked there without a
 * code.
 */
export function knownPhone(context: Context): { userId: UserId; userName: string; avatar: string } | undefined {
  const last = recall(context.installation, "lastSignIn");
  if (last?.method !== "qrcode") return undefined;
  return context.organisation.row<{ userId: UserId; userName: string; avatar: string }>`
    SELECT id AS userId, name AS userName, avatar FROM people
    WHERE account = ${last.account} AND EXISTS (
      SELECT 1 FROM web_sign_ins
      WHERE kind = 'visit' AND host = ${SITES.phone.address} AND person = people.id AND session = '' AND runs_out > unixepoch())`;
}

export async function askKnownPhone(context: Context): Promise<{ taskId: number }> {
  const person = knownPhone(context);
  if (!person) throw new Refusal(UNREACHABLE);
  const { taskId } = await request(context, person.userId);
  return { taskId };
}

async function request(context: Context, person: UserId | "", picture?: string) {
  const { session, organisation, sites, emit } = context;
  const port = await sites.port();
  forgetRequest(context);
  const secret = randomBytes(18).toString("base64url");
  const fingerprint = fingerprintOf(secret);
  const seconds = policy(organisation, "loginCodeSeconds");
  organisation.commit((change) => {
    change.run`DELETE FROM phone_requests WHERE runs_out < unixepoch()`;
    change.run`
      INSERT INTO phone_requests (fingerprint, computer, person, runs_out)
      VALUES (${fingerprint}, ${hostname()}, ${person}, unixepoch() + ${seconds})`;
  });
  const taskId = --taskCount; // negative, because downloads have positive ids
  const end = setTimeout(() => runOut(context), seconds * 1000);
  session.phoneRequest = { fingerprint, taskId, picture, end };
  const address = realAddress(lastingAddress("phone", `/confirm?ask=${secret}`), port);
  // There are no real phones. A notice opens the page that replaces one.
  session.notice = {
    title: customizationConfig[i18n.locale].appName,
    text: i18n.t("点击此通知，在浏览器中代替手机确认登录"),
    url: freshAddress(address, port),
  };
  emit("kelvoNotice", session.notice);
  return { address, taskId };
}

function runOut(context: Context): void {
  const { session, organisation, push } = context;
  const { phoneRequest } = session;
  if (!phoneRequest) return;
  try {
    const seconds = organisation.commit((change) => secondsLeft(change, phoneRequest));
    if (seconds > 0) {
      phoneRequest.end = setTimeout(() => runOut(context), seconds * 1000);
      return;
    }
  } catch {
    return; // no new code can be made without a connection: one comes as soon as it is back
  }
  // After a code has expired a new one is shown. A known phone that did not answer counts as a refusal.
  const eventName = phoneRequest.picture ? "profile/refreshLoginQrcode" : "profile/qrcodeRefuse";
  forgetRequest(context);
  push({ eventName, eventData: {} });
}

/** Somebody may have scanned the code at the last moment. */
const secondsLeft = (organisation: Reader, { fingerprint }: PhoneRequest) =>
  organisation.row<{ seconds: number }>`
    SELECT runs_out - unixepoch() AS seconds FROM phone_requests WHERE fingerprint = ${fingerprint}`?.seconds ?? 0;

export function endRequest(context: Context, taskId = context.session.phoneRequest?.taskId): void {
  if (taskId === undefined || context.session.phoneRequest?.taskId !== taskId) return;
  forgetRequest(context);
  context.emit("kelvoNotice");
}

/** The notice stays, and leads to the next request. */
function forgetRequest({ session, organisation }: Context): void {
  const { phoneRequest } = session;
  if (!phoneRequest) return;
  const { fingerprint, picture, end } = phoneRequest;
  clearTimeout(end);
  if (picture) rmSync(picture, { force: true });
  session.phoneRequest = undefined;
  try {
    organisation.commit((change) => change.run`DELETE FROM phone_requests WHERE fingerprint = ${fingerprint}`);
  } catch {
    // The organisation cannot be reached. The request expires by itself.
  }
}

/** Called when the connection is back. If a page shows a code, it gets a new one. */
export async function renewLoginCode(context: Context): Promise<void> {
  if (context.session.phoneRequest?.picture) await showLoginCode(context);
}

// Actions on the phone.

/** The name of the computer that asks. Undefined if the code has expired, was used, or is meant for somebody else. */
export function scan(organisation: Organisation, secret: string, person: UserId): string | undefined {
  const fingerprint = fingerprintOf(secret);
  const open = openRequest(organisation, fingerprint, person);
  if (!open) return undefined;
  organisation.commit((change) => {
    // Whoever has scanned it gets as long again to confirm.
    const isFirst = change.row`
      UPDATE phone_requests SET person = ${person}, runs_out = unixepoch() + ${policy(organisation, "loginCodeSeconds")}
      WHERE fingerprint = ${fingerprint} AND person = '' RETURNING 1`;
    if (isFirst) change.announce("phoneAnswered", { fingerprint, step: "scanned", person });
  });
  return open.computer;
}

/** Allows or refuses the sign-in. Returns false if it has been decided already or has expired. */
export function decide(organisation: Organisation, secret: string, person: UserId, isAllowed: boolean): boolean {
  const fingerprint = fingerprintOf(secret);
  return organisation.commit((change) => {
    if (!openRequest(change, fingerprint, person)) return false;
    change.run`DELETE FROM phone_requests WHERE fingerprint = ${fingerprint}`;
    const { password } = accountOf(change, person);
    change.announce("phoneAnswered", { fingerprint, step: isAllowed ? "allowed" : "refused", person, password });
    return true;
  });
}

const openRequest = (organisation: Reader, fingerprint: string, person: UserId) =>
  organisation.row<{ computer: string }>`
    SELECT computer FROM phone_requests
    WHERE fingerprint = ${fingerprint} AND person IN ('', ${person}) AND runs_out > unixepoch()`;

const fingerprintOf = (secret: string) => createHash("sha256").update(secret).digest("base64url");
