/** Everybody has exactly one role. To decide what a person may do, check their capabilities, never the role itself. */
export const USER_ROLES = {
  platform_admin: { code: "platform_admin", name: "Platform Admin", nativeName: "مدیر پلتفرم", isPlatformRole: true },
  brand_admin: { code: "brand_admin", name: "Brand Admin", nativeName: "مدیر برند", isPlatformRole: false },
  store_manager: { code: "store_manager", name: "Store Manager", nativeName: "مدیر فروشگاه", isPlatformRole: false },
  cashier: { code: "cashier", name: "Cashier", nativeName: "صندوقدار", isPlatformRole: false },
  hand_designer: { code: "hand_designer", name: "Hand Designer", nativeName: "طراح دستی", isPlatformRole: false },
  digital_designer: {
    code: "digital_designer",
    name: "Digital Designer",
    nativeName: "طراح کامپیوتری",
    isPlatformRole: false,
  },
  /** The cutter, first to handle the cloth. */
  master: { code: "master", name: "Master", nativeName: "استاد", isPlatformRole: false },
} as const;
export type UserRole = keyof typeof USER_ROLES;

/** The artisans: people who are given garments to work on and can earn from them. */
export const DESIGNER_ROLES = ["hand_designer", "digital_designer", "master"] as const satisfies readonly UserRole[];
export type DesignerRole = (typeof DESIGNER_ROLES)[number];

/** The artisans who cut. */
export const CUTTING_ROLES = ["master"] as const satisfies readonly DesignerRole[];

/**
 * The roles whose capabilities a brand may configure. Administrators are excluded, so that nobody can lock themselves
 * out of the permission screen.
 */
export const CONFIGURABLE_ROLES = [
  "store_manager",
  "cashier",
  "hand_designer",
  "digital_designer",
  "master",
] as const satisfies readonly UserRole[];
type ConfigurableRole = (typeof CONFIGURABLE_ROLES)[number];

/** The counter staff who are paid by wage. */
export const SALARIED_STAFF_ROLES = ["cashier", "store_manager"] as const satisfies readonly UserRole[];

export const isDesignerRole = (role: UserRole): role is DesignerRole => includes(DESIGNER_ROLES, role);
export const isCuttingRole = (role: UserRole): boolean => includes(CUTTING_ROLES, role);
export const isConfigurableRole = (role: UserRole): role is ConfigurableRole => includes(CONFIGURABLE_ROLES, role);
export const isSalariedStaffRole = (role: UserRole): boolean => includes(SALARIED_STAFF_ROLES, role);

/** Whether the role gives access to every store of the brand. The person's own list of stores is then ignored. */
export const hasBrandWideStoreAccess = (role: UserRole): boolean =>
  USER_ROLES[role].isPlatformRole || role === "brand_admin";

/** The role's default, for an account without a compensation model. */
export const earnsPerGarmentCommission = (role: UserRole): boolean => role === "hand_designer";

/** The role's default, for an account without a work scope: it is assigned work from the whole brand. */
export const isAssignmentScopedRole = (role: UserRole): boolean => role === "digital_designer";

/**
 * How an artisan is paid: a fraction of each garment's value, a monthly wage, a fixed amount per piece, or an amount
 * agreed at the counter for the whole line.
 */
export const COMPENSATION_MODELS = ["commission", "salary", "fixed", "agreed"] as const;
export type CompensationModel = (typeof COMPENSATION_MODELS)[number];

/** Where an artisan's work comes from: every store of the brand, or the stores on the person's list. */
export const WORK_SCOPES = ["brand", "stores"] as const;
export type WorkScope = (typeof WORK_SCOPES)[number];

const includes = (roles: readonly UserRole[], role: UserRole): boolean => roles.includes(role);
