import type { UserCredential } from "#shared/collections/user-credential/user-credential.schema.ts";
import { PLATFORM_SETTINGS_ID } from "#shared/constants/platform.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Also returns a removed or inactive user; the caller checks. */
export const findUserById = (database: TillDatabase, id: string) => database.users.get(id);

const credentialOf = (database: TillDatabase, userId: string) =>
  database.user_credentials.findOne({ selector: { deletedAt: "", userId }, index: ["deletedAt", "userId"] });

export const findCredential$ = (database: TillDatabase, userId: string) => credentialOf(database, userId).$;

/** A credential with an empty hash is revoked, so it counts as none. */
export async function findCredentialForUser(
  database: TillDatabase,
  userId: string,
): Promise<UserCredential | undefined> {
  const credential = await credentialOf(database, userId).exec();
  return credential?.passwordHash ? credential : undefined;
}

export const findStore$ = (database: TillDatabase, id: string) => database.stores.get$(id);

export const findBrand$ = (database: TillDatabase, id: string) => database.brands.get$(id);

export const findDevice$ = (database: TillDatabase, id: string) => database.devices.get$(id);

export const findPlatformSettings$ = (database: TillDatabase) => database.platform_settings.get$(PLATFORM_SETTINGS_ID);
