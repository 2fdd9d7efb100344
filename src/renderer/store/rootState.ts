import { createPinia, type StateTree } from "pinia";
import { toRaw } from "vue";
import type { TemplateConversation } from "../../bridge/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";

/** The state of every module by the module's name, and what is read here of some. */
export type RootState = Record<string, StateTree> & {
  User?: { currUserInfo?: { userId?: UserId } };
  Message?: { conversations?: TemplateConversation[] };
};

export const pinia = createPinia();

export function rootState(): RootState {
  return pinia.state.value;
}

export function writeState(root = rootState()): string {
  // Long lists are read several times faster without the wrapping that makes them reactive.
  const modules = Object.entries(root).map(([name, state]) => {
    const fields = Object.entries(state).map(([field, value]) => [field, toRaw(value)]);
    return [name, Object.fromEntries(fields)];
  });
  return JSON.stringify(Object.fromEntries(modules));
}

/** A module that nobody has used yet finds its state when it begins. */
export function replaceState(state: RootState): void {
  const modules: Record<string, StateTree> = rootState();
  for (const [name, fields] of Object.entries<StateTree>(state)) {
    const module = modules[name];
    if (!module) modules[name] = fields;
    // A field without a value is not in the text, but has to be emptied here.
    else for (const field of Object.keys({ ...module, ...fields })) module[field] = fields[field];
  }
}
