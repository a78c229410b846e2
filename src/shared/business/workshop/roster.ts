import type { User } from "#shared/collections/user/user.schema.ts";
import type { DesignerRole } from "#shared/constants/roles.ts";

/** The kinds of work that have their own artisans. */
export type WorkPath = "cutting" | "hand" | "digital";

export interface RosterEntry {
  readonly user: User;
  /** How many of this branch's garments the artisan has. */
  readonly holdingNow: number;
}

const ROLE_OF_PATH = { cutting: "master", hand: "hand_designer", digital: "digital_designer" } as const;

export const rosterRoleFor = (path: WorkPath): DesignerRole => ROLE_OF_PATH[path];
