/*
 * Refuses a group whose size exceeds one of four limits: the kind of outsiders decides first, and
 * the organisation's switch matters only without either kind.
 */
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { MOST_IN_GROUP } from "../../common/limits.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import { switchValue } from "../data/switches.ts";
import type { Standing } from "./rights.ts";

/** Refuses a group of `size` members if that is too large. `words` is the message. */
export function refuseTooLarge(organisation: Reader, outside: Standing["outside"], size: number, words: string): void {
  // A size equal to the limit still passes.
  if (size > mostIn(organisation, outside)) throw new Refusal(FAILED, words);
}

function mostIn(organisation: Reader, outside: Standing["outside"]): number {
  if (outside === "mvConv") return MOST_IN_GROUP.withConsumers;
  if (outside === "outerConv") return MOST_IN_GROUP.withOtherCompanies;
  // Any other value of `outside` ends here too, so a new kind would get these limits.
  return switchValue(organisation, FeatureSwitchKey.supportMaxChatCount) ? MOST_IN_GROUP.large : MOST_IN_GROUP.inside;
}
