import { i18n } from "../../common/translator.ts";
import { firstApps } from "./tables.ts";

const firstNames = new Map<unknown, string>(firstApps.map(({ id, name }) => [id, name]));

/** Our own applications have a name in everybody's language, until the organisation gives them another one. */
export const appName = (id: number, name: string): string => (firstNames.get(id) === name ? i18n.t(name) : name);
