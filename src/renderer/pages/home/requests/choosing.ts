import type { CallbackName } from "../../../../bridge/callSpec.ts";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { Point, Size } from "../../../../bridge/geometry.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { ipcFunctionWarp } from "../../../../bridge/pageHelpers.ts";
import type { DepartmentId, DepartmentRecord } from "../../../../bridge/people.ts";
import type { MemberPickerResult, StaticPickerResult } from "../../../../bridge/selectors.ts";
import { error } from "../../../lib/log.ts";

/**
 * Opens a window for a choice. Other programs wait for the result, so there is exactly one answer, even if the window
 * fails or is closed.
 */
export function choose<Choice>(open: (cbChannel: CallbackName) => Promise<unknown>): Promise<Choice | undefined> {
  return new Promise((resolve) => {
    const { name } = ipcFunctionWarp(({ data }: { data: Choice | null }) => resolve(data ?? undefined));
    open(name).catch((cause) => {
      error(`[requests] nobody could choose: ${cause}`);
      resolve(undefined);
    });
  });
}

export const CHOICE_WINDOW: Size = { width: 602, height: 562 };

/** The point at which the window is centred. */
export const choiceWindowAt = ({
  positionX = 0,
  positionY = 0,
}: {
  positionX?: number;
  positionY?: number;
}): Point => ({
  x: Math.ceil(positionX - CHOICE_WINDOW.width / 2),
  y: Math.ceil(positionY - CHOICE_WINDOW.height / 2),
});

/** The ids of picked people and departments. Empty when the window was closed. */
export function idsIn(choice: MemberPickerResult | StaticPickerResult | undefined): {
  users: UserId[];
  departments: DepartmentId[];
} {
  const people = Array.isArray(choice) ? choice : (choice?.selectedUsers ?? []);
  const departments: DepartmentRecord[] =
    choice && "selectedDepartments" in choice ? (choice.selectedDepartments ?? []) : [];
  return {
    users: people.flatMap((person) => ("userId" in person ? person.userId : [])),
    departments: departments.map(({ departmentId }) => departmentId),
  };
}

export const conversationIds = (chats: readonly ConversationRecord[] = []) =>
  chats.map(({ conversationId }) => conversationId);
