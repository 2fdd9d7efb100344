import type { ExternalCommands, PermissionCommands } from "./profileExternal.ts";
import type { DirectoryCommands, FavouriteCommands, PeopleCommands, UnitCommands } from "./profilePeople.ts";
import type { SettingsCommands } from "./profileSettings.ts";
import type { CheckCommands, PasswordCommands, ServerCommands, SessionCommands } from "./profileSignIn.ts";

/** Commands about signing in, people and the organisation's rules. */
export interface ProfileCommands
  extends ServerCommands,
    SessionCommands,
    PasswordCommands,
    CheckCommands,
    PeopleCommands,
    DirectoryCommands,
    UnitCommands,
    FavouriteCommands,
    ExternalCommands,
    PermissionCommands,
    SettingsCommands {}
