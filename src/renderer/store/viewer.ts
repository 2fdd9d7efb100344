import type { Viewer } from "../lib/conversation/userNames.ts";
import { useContact } from "./modules/Contact.ts";
import { useUser } from "./modules/User.ts";

/** Whoever is signed in: names and sentences are made for them. */
export function currentViewer(): Viewer {
  return { user: useUser().currUserInfo, isEnglishNameFirst: useContact().nameRules };
}
