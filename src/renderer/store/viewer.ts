import type { Viewer } from "../lib/conversation/userNames.ts";
import { useContact } from "./modules/Contact.ts";
import { useUser } from "./modules/User.ts";

/** The signed-in person, for whom names and sentences are made. */
export function currentViewer(): Viewer {
  return { user: useUser().currUserInfo, isEnglishNameFirst: useContact().nameRules };
}
