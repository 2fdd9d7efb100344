import type { UserId } from "../bridge/ids.ts";
import type { PersonalSettings, SettingsDocument } from "../bridge/settings.ts";
import type { Locale } from "../common/texts.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { sharedObject } from "./sharedObject.ts";

/** What each person chooses for themselves, and what takes effect when the client starts. */
export interface Look {
  language: PersonalSettings["langSetting"];
  textSize: number;
}

const DEFAULT: Look = { language: "zh_CN", textSize: 0 };

export const localeOf = ({ language }: Look): Locale => (language === "system" ? sharedObject.systemLocale : language);

/** The choice of whoever signed in last. Undefined for somebody who has never worked with this installation. */
function chosenLook(document: SettingsDocument): Look | undefined {
  const own = document.lastLoginUserId && document[document.lastLoginUserId];
  if (!own || !(own.langSetting || own.OperationGeneralSetting)) return undefined;
  return {
    language: own.langSetting || DEFAULT.language,
    textSize: own.OperationGeneralSetting?.fontSize ?? DEFAULT.textSize,
  };
}

export const lookAtStart = (document: SettingsDocument): Look => chosenLook(document) ?? DEFAULT;

interface Surroundings {
  settings: Pick<HostSettings, "load" | "setItem">;
  invoke: NativeBridge["addonInvoke"];
}

/**
 * Whether the client has to start again for the person who has just signed in, because they have chosen another
 * language or size than the one in use. Whoever is here for the first time takes over what is in use.
 */
export async function needsOtherLook(inUse: Look, { settings, invoke }: Surroundings): Promise<UserId | undefined> {
  const document = await settings.load();
  const look = chosenLook(document);
  if (look) {
    const isSame = localeOf(look) === localeOf(inUse) && look.textSize === inUse.textSize;
    return isSame ? undefined : document.lastLoginUserId;
  }
  if (inUse.language !== DEFAULT.language) await settings.setItem("langSetting", inUse.language);
  if (inUse.textSize !== DEFAULT.textSize) {
    const fontSize = inUse.textSize as 0 | 1 | 2 | 3;
    invoke("profile/OperationGeneralSetting", { operation: "modifyFontSize", fontSize });
  }
  return undefined;
}
