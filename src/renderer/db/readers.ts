import { map } from "rxjs";
import { PLATFORM_SETTINGS_ID } from "#shared/constants/platform.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Also returns a removed or inactive user; the caller checks. */
export const findUserById = (database: TillDatabase, id: string) => database.users.get(id);

export const findCredentialForUser = (database: TillDatabase, userId: string) =>
  database.user_credentials.findOne({ selector: { deletedAt: "", userId }, index: ["deletedAt", "userId"] }).exec();

export const findStore$ = (database: TillDatabase, id: string) => database.stores.get$(id);

export const findBrand$ = (database: TillDatabase, id: string) => database.brands.get$(id);

export const findPlatformSettings$ = (database: TillDatabase) => database.platform_settings.get$(PLATFORM_SETTINGS_ID);

export const findBrandLanguage$ = (database: TillDatabase, id: string) =>
  findBrand$(database, id).pipe(map((brand) => brand?.defaultLanguageCode));
