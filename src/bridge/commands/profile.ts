import type { ExternalCommands, PermissionCommands } from "./profileExternal.ts";
import type { DirectoryCommands, FavouriteCommands, PeopleCommands, UnitCommands } from "./profilePeople.ts";
import type { SettingsCommands } from "./profileSettings.ts";
import type { CheckCommands, PasswordCommands, ServerCommands, SessionCommands } from "./profileSignIn.ts";

/** Who signs in, who there is, and what the organisation allows. */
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
