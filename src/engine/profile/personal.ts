import type { UserId } from "../../bridge/ids.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";

/** Settings of one person that apply on every computer. They are stored in the organisation's file. */
interface PersonalValues {
  isShowTips: boolean;
  isShowSummary: boolean;
  allowsRemoteAssistance: boolean;
  breakState: "restNone" | "restShort" | "restOffDuty";
  isInviteChoiceShown: boolean;
  wantsInvitations: boolean;
  importantContacts: UserId[];
}

const defaults: PersonalValues = {
  isShowTips: true,
  isShowSummary: true,
  allowsRemoteAssistance: true,
  breakState: "restNone",
  isInviteChoiceShown: false,
  wantsInvitations: true,
  importantContacts: [],
};

export function personalValue<Name extends keyof PersonalValues>(
  { organisation, me }: { organisation: Reader; me: UserId },
  name: Name,
): PersonalValues[Name] {
  const stored = organisation.row<{ value: string }>`
    SELECT value FROM personal_values WHERE owner = ${me} AND key = ${name}`;
  return stored ? JSON.parse(stored.value) : defaults[name];
}

export function setPersonalValue<Name extends keyof PersonalValues>(
  { organisation, me }: Context,
  name: Name,
  value: PersonalValues[Name],
): void {
  organisation.commit(
    (change) => change.run`
    INSERT OR REPLACE INTO personal_values (owner, key, value) VALUES (${me}, ${name}, ${JSON.stringify(value)})`,
  );
}
