import { Link } from "react-router";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { ClockNudge } from "#ui/features/attendance/ClockNudge.tsx";
import { PhonePrintRequests } from "#ui/features/print-requests/PhonePrintRequests.tsx";
import { type NavItem, useNavItems } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Where a shift starts. */
export function HomeScreen() {
  const t = useStrings();
  const { user } = useSession();
  const items = useNavItems().filter(({ group, path }) => group === "main" && path !== ROUTES.home.path);
  return (
    <Screen>
      <ScreenHeader title={t.homeGreeting}>
        <bdi className="text-muted-foreground">{user?.name}</bdi>
      </ScreenHeader>
      <ScreenBody className="flex flex-col gap-group">
        <ClockNudge>
          <ul className="grid auto-rows-[minmax(9rem,auto)] grid-cols-[repeat(auto-fill,minmax(14rem,1fr))] gap-group">
            {items.map((item) => (
              <li key={item.path} className="grid">
                <Tile item={item} isNextStep={item.path === ROUTES.newOrder.path} />
              </li>
            ))}
          </ul>
          <PhonePrintRequests />
        </ClockNudge>
      </ScreenBody>
    </Screen>
  );
}

const KEYS: Readonly<Record<string, string>> = {
  [ROUTES.newOrder.path]: SHORTCUTS.newOrder.label,
  [ROUTES.shelves.path]: SHORTCUTS.shelves.label,
  [ROUTES.returns.path]: SHORTCUTS.returns.label,
};

function Tile({ item, isNextStep }: { readonly item: NavItem; readonly isNextStep: boolean }) {
  const t = useStrings();
  const { path, label, icon: Icon } = item;
  const keys = KEYS[path];
  return (
    <Link to={path} data-next-step={isNextStep || undefined} className={TILE}>
      <span className="star grid size-14 place-items-center bg-secondary text-primary in-data-next-step:bg-primary-foreground">
        <Icon className="size-5" />
      </span>
      <span className="text-lg font-title">{t[label]}</span>
      {keys && (
        <Kbd className="absolute end-group top-group in-data-next-step:bg-primary-foreground/18 in-data-next-step:text-inherit">
          {keys}
        </Kbd>
      )}
    </Link>
  );
}

const TILE = [
  "relative isolate flex flex-col justify-center gap-2.5 overflow-hidden rounded-card border bg-card px-5 py-group",
  "transition-colors duration-(--motion-press) hover:border-primary active:bg-accent",
  "data-next-step:border-transparent data-next-step:bg-primary data-next-step:text-primary-foreground",
  "data-next-step:before:lattice data-next-step:hover:bg-primary-hover",
].join(" ");
