import type { User } from "#shared/collections/user/user.schema.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Ignores letter case. If two usernames differ only by case, returns the first in index order. */
export async function findUserByUsername(
  database: TillDatabase,
  brandId: string,
  username: string,
): Promise<User | undefined> {
  const people = await database.users
    .find({
      selector: { deletedAt: "", brandId },
      index: ["deletedAt", "brandId", "username"],
      sort: { username: "asc" },
    })
    .exec();
  return people.find((person) => person.username.toLowerCase() === username.toLowerCase());
}

/** The terminal's name on printed papers, or `undefined` if head office has not named it. */
export async function findDeviceLabel(
  database: TillDatabase,
  deviceId: string | undefined,
): Promise<string | undefined> {
  const device = deviceId ? await database.devices.get(deviceId) : undefined;
  return device?.label?.trim() || undefined;
}
