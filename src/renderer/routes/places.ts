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
import type { Capability } from "#shared/constants/capabilities.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

/** What the path hands to the screen: `/orders/:orderId` gives it an `orderId`. */
export type PlaceParams<Path extends string> = {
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

interface PlaceOptions<Path extends string> {
  /** Of each list the person must hold one. The first list that fails is what the refusal names. */
  readonly needs?: readonly (readonly Capability[])[];
  /** What the brand must work with. Otherwise the place isn't there at all. */
  readonly brandHas?: "inventory" | "tappe";
  /** For what the navigation offers. The header's title is the label of the nearest entry. */
  readonly entry?: NavEntry;
  /** Fetches the screen. Absent until it is built: nothing leads there so long. */
  readonly load?: () => Promise<ComponentType<PlaceParams<Path>>>;
}

export interface Place extends Omit<PlaceOptions<string>, "load"> {
  readonly path: string;
  readonly load?: () => Promise<ComponentType<Record<string, string>>>;
}

const place = <const Path extends string>(path: Path, options: PlaceOptions<Path>): Place => ({
  path,
  ...(options as Omit<Place, "path">),
});

/**
 * The places of the shell, in the order of a working day. Guards, navigation, titles and the loading of screens are read
 * from this table alone. Addresses are matched by the best fit, not by their order here.
 */
export const PLACES = {
  home: place("/", { entry: { label: "navHome", icon: House, group: "main" } }),
  newOrder: place("/orders/new", {
    needs: [["order.create"]],
    entry: { label: "navNewOrder", icon: FilePlus, group: "main" },
  }),
  orders: place("/orders", { entry: { label: "navOrders", icon: ReceiptText, group: "main" } }),
  orderSummary: place("/orders/:orderId", {}),
  amendOrder: place("/orders/:orderId/edit", { needs: [["order.update"]] }),
  customers: place("/customers", {
    needs: [["customer.view"]],
    entry: { label: "navCustomers", icon: Contact, group: "main" },
    load: async () => (await import("#ui/screens/customers/CustomersScreen.tsx")).CustomersScreen,
  }),
  customerNew: place("/customers/new", {
    needs: [["customer.view"], ["customer.create"]],
    load: async () => (await import("#ui/screens/customers/NewCustomerScreen.tsx")).NewCustomerScreen,
  }),
  customerRecord: place("/customers/:customerId", {
    needs: [["customer.view"]],
    load: async () => (await import("#ui/screens/customers/CustomerRecordScreen.tsx")).CustomerRecordScreen,
  }),
  customerEdit: place("/customers/:customerId/edit", {
    needs: [["customer.view"]],
    load: async () => (await import("#ui/screens/customers/EditCustomerScreen.tsx")).EditCustomerScreen,
  }),
  garments: place("/garments", {
    needs: [["order.update", "work.assign"]],
    entry: { label: "navGarments", icon: Shirt, group: "main" },
  }),
  design: place("/design", {
    needs: [["work.assign"]],
    entry: { label: "navDesigners", icon: Stamp, group: "main" },
  }),
  artisan: place("/design/:designerId", { needs: [["work.assign"]] }),
  shelves: place("/shelves", {
    needs: [["work.shelve"]],
    entry: { label: "navShelves", icon: LayoutGrid, group: "main" },
  }),
  trials: place("/trials", {
    needs: [["work.shelve"]],
    entry: { label: "navTrials", icon: CalendarClock, group: "main" },
  }),
  payouts: place("/payouts", {
    needs: [["designer_payment.record"]],
    entry: { label: "navPayouts", icon: HandCoins, group: "main" },
  }),
  dayClosing: place("/day-closing", {
    needs: [["day_closing.file"]],
    entry: { label: "navDayClosing", icon: CalendarCheck, group: "main" },
  }),
  printTags: place("/tags", {
    brandHas: "inventory",
    entry: { label: "navPrintTags", icon: Tag, group: "main" },
  }),
  returns: place("/returns", {
    brandHas: "inventory",
    needs: [["inventory.return"]],
    entry: { label: "retNav", icon: Undo2, group: "main" },
  }),
  tappeList: place("/tappe", {
    brandHas: "tappe",
    entry: { label: "navDesigns", icon: Layers, group: "main" },
  }),
  tappeLibrary: place("/tappe/library", { brandHas: "tappe" }),
  tappeEditor: place("/tappe/:setId", { brandHas: "tappe" }),
  alerts: place("/alerts", {}),
  myPay: place("/my-pay", {}),
  sync: place("/settings/sync", {
    entry: { label: "navSync", icon: RefreshCw, group: "terminal" },
    load: async () => (await import("#ui/screens/sync/SyncScreen.tsx")).SyncScreen,
  }),
  backup: place("/settings/backup", { entry: { label: "navBackup", icon: HardDrive, group: "terminal" } }),
  settings: place("/settings", { entry: { label: "navSettings", icon: Settings, group: "terminal" } }),
} as const satisfies Record<string, Place>;

export type PlaceKey = keyof typeof PLACES;
