import CalendarCheck from "lucide-react/icons/calendar-check";
import CalendarClock from "lucide-react/icons/calendar-clock";
import Contact from "lucide-react/icons/contact";
import FilePlus from "lucide-react/icons/file-plus";
import HandCoins from "lucide-react/icons/hand-coins";
import HardDrive from "lucide-react/icons/hard-drive";
import House from "lucide-react/icons/house";
import Layers from "lucide-react/icons/layers";
import LayoutGrid from "lucide-react/icons/layout-grid";
import ReceiptText from "lucide-react/icons/receipt-text";
import RefreshCw from "lucide-react/icons/refresh-cw";
import Settings from "lucide-react/icons/settings";
import Shirt from "lucide-react/icons/shirt";
import Stamp from "lucide-react/icons/stamp";
import Tag from "lucide-react/icons/tag";
import Undo2 from "lucide-react/icons/undo-2";
import type { ComponentType, SVGProps } from "react";
import { generatePath } from "react-router";
import type { Capability } from "#shared/constants/capabilities.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

/** The path's parameters, which the screen gets as props: `/orders/:orderId` gives `orderId`. */
export type RouteParams<Path extends string> = {
  readonly [Name in ParamNames<Path>]: string;
};
type ParamNames<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParamNames<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;

export interface NavEntry {
  readonly label: StringKey;
  readonly icon: ComponentType<SVGProps<SVGSVGElement>>;
  readonly group: "main" | "terminal";
}

interface RouteOptions {
  /** Capability groups. The user needs at least one capability from each group. */
  readonly needs?: readonly (readonly Capability[])[];
  /** A feature that the brand must have. Without it the route redirects home. */
  readonly brandHas?: "inventory" | "tappe";
  /** Lists the route in the navigation. The header's title is the label of the nearest entry. */
  readonly entry?: NavEntry;
}

export interface AppRoute<Path extends string = string> extends RouteOptions {
  readonly path: Path;
}

const route = <const Path extends string>(path: Path, options: RouteOptions = {}) => ({ path, ...options }) as const;

/**
 * The routes of the shell, in the order of a working day. Guards, navigation, titles and links are read from this table.
 * It imports no screen, so every screen may import it. Addresses are matched by the best fit, not by their order here.
 */
export const ROUTES = {
  home: route("/", { entry: { label: "navHome", icon: House, group: "main" } }),
  newOrder: route("/orders/new", {
    needs: [["order.create"]],
    entry: { label: "navNewOrder", icon: FilePlus, group: "main" },
  }),
  orders: route("/orders", {
    needs: [["order.view"]],
    entry: { label: "navOrders", icon: ReceiptText, group: "main" },
  }),
  orderSummary: route("/orders/:orderId", { needs: [["order.view"]] }),
  amendOrder: route("/orders/:orderId/edit", { needs: [["order.view"], ["order.update"]] }),
  customers: route("/customers", {
    needs: [["customer.view"]],
    entry: { label: "navCustomers", icon: Contact, group: "main" },
  }),
  customerNew: route("/customers/new", {
    needs: [["customer.view"], ["customer.create"]],
  }),
  customerRecord: route("/customers/:customerId", {
    needs: [["customer.view"]],
  }),
  customerEdit: route("/customers/:customerId/edit", {
    needs: [["customer.view"]],
  }),
  garments: route("/garments", {
    needs: [["order.update", "work.assign"]],
    entry: { label: "navGarments", icon: Shirt, group: "main" },
  }),
  design: route("/design", {
    needs: [["work.assign"]],
    entry: { label: "navDesigners", icon: Stamp, group: "main" },
  }),
  artisan: route("/design/:designerId", { needs: [["work.assign"]] }),
  shelves: route("/shelves", {
    needs: [["work.shelve"]],
    entry: { label: "navShelves", icon: LayoutGrid, group: "main" },
  }),
  trials: route("/trials", {
    needs: [["work.shelve"]],
    entry: { label: "navTrials", icon: CalendarClock, group: "main" },
  }),
  payouts: route("/payouts", {
    needs: [["designer_payment.record"]],
    entry: { label: "navPayouts", icon: HandCoins, group: "main" },
  }),
  dayClosing: route("/day-closing", {
    needs: [["day_closing.file"]],
    entry: { label: "navDayClosing", icon: CalendarCheck, group: "main" },
  }),
  printTags: route("/tags", {
    brandHas: "inventory",
    entry: { label: "navPrintTags", icon: Tag, group: "main" },
  }),
  returns: route("/returns", {
    brandHas: "inventory",
    needs: [["inventory.return"]],
    entry: { label: "retNav", icon: Undo2, group: "main" },
  }),
  tappeList: route("/tappe", {
    brandHas: "tappe",
    entry: { label: "navDesigns", icon: Layers, group: "main" },
  }),
  tappeLibrary: route("/tappe/library", { brandHas: "tappe" }),
  tappeEditor: route("/tappe/:setId", { brandHas: "tappe" }),
  alerts: route("/alerts"),
  myPay: route("/my-pay"),
  sync: route("/settings/sync", {
    entry: { label: "navSync", icon: RefreshCw, group: "terminal" },
  }),
  backup: route("/settings/backup", { entry: { label: "navBackup", icon: HardDrive, group: "terminal" } }),
  settings: route("/settings", { entry: { label: "navSettings", icon: Settings, group: "terminal" } }),
} as const satisfies Record<string, AppRoute>;

/** The pairing screen is outside the shell and its guards. */
export const PAIRING_PATH = "/not-paired";

/** The attendance clock is outside the shell, and needs no session. */
export const CLOCK_PATH = "/clock";

export type RouteKey = keyof typeof ROUTES;

/** Returns the address of a route with its parameters filled in. A route without any has its address in `path`. */
export const pathTo = <Path extends string>(route: AppRoute<Path>, params: RouteParams<Path>): string =>
  generatePath<string>(route.path, params);

/** The returns screen, with this order's cart open. */
export const returnPathOf = (orderId: string): string => `${ROUTES.returns.path}?order=${encodeURIComponent(orderId)}`;
