import { createPinia, type StateTree } from "pinia";
import { toRaw } from "vue";
import type { TemplateConversation } from "../../bridge/conversation.ts";
import type { UserId } from "../../bridge/ids.ts";

/** The state of all modules by their names, with the types of those fields that are read here. */
export type RootState = Record<string, StateTree> & {
  User?: { currUserInfo?: { userId?: UserId } };
  Message?: { conversations?: TemplateConversation[] };
};

export const pinia = createPinia();

export function rootState(): RootState {
  return pinia.state.value;
}

export function writeState(root = rootState()): string {
  // `toRaw` because long lists are read several times faster without Vue's proxies.
  const modules = Object.entries(root).map(([name, state]) => {
    const fields = Object.entries(state).map(([field, value]) => [field, toRaw(value)]);
    return [name, Object.fromEntries(fields)];
  });
  return JSON.stringify(Object.fromEntries(modules));
}

/** A module that is not in use yet takes its state from here when it is created. */
export function replaceState(state: RootState): void {
  const modules: Record<string, StateTree> = rootState();
  for (const [name, fields] of Object.entries<StateTree>(state)) {
    const module = modules[name];
    if (!module) modules[name] = fields;
    // Fields that are undefined are missing in the JSON text, and have to be reset here.
    else for (const field of Object.keys({ ...module, ...fields })) module[field] = fields[field];
  }
}
