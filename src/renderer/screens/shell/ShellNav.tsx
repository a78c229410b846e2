/*
 * Draws the sidebar from the list of navigation items, split into fixed groups. `ShellNav` works
 * out the active path once from the whole list and hands it to each `NavGroup`, which only
 * compares paths, so the groups cannot disagree about the current page. The sidebar stands on the
 * side where reading starts, and the collapsed state changes just the name of its rail here.
 */
import { Link, useLocation } from "react-router";
import {
  SidebarContent,
  SidebarFooter,
  SidebarGroup,
  SidebarGroupContent,
  SidebarGroupLabel,
  SidebarHeader,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
  SidebarRail,
} from "#ui/components/Sidebar.tsx";
import { Sidebar, useSidebar } from "#ui/components/SidebarFrame.tsx";
import { activeNavItem, type NavItem, useNavItems } from "#ui/routes/navigation.ts";
import { NavUser } from "#ui/screens/shell/NavUser.tsx";
import { ProductMark } from "#ui/screens/shell/ProductMark.tsx";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";

/**
 * The groups are drawn in this order. The type check refuses an id that is no group of `NavItem`,
 * but it does not notice a group that is absent from this list, and the items of such a group
 * would not be drawn.
 */
const NAV_GROUPS = [
  { id: "main", label: "navGroupMain" },
  { id: "terminal", label: "navGroupTerminal" },
] as const satisfies readonly { readonly id: NavItem["group"]; readonly label: string }[];

export function ShellNav() {
  const { direction, t } = useLanguage();
  const items = useNavItems();
  // `undefined` when no item matches, and then no entry is marked.
  const activePath = activeNavItem(useLocation().pathname, items)?.path;
  const railName = useSidebar().state === "collapsed" ? t.navExpand : t.navCollapse;
  return (
    <Sidebar side={direction === "rtl" ? "right" : "left"}>
      <SidebarHeader>
        <div className="flex h-10 items-center gap-field overflow-hidden px-1 group-data-[collapsible=icon]/sidebar:[&>svg~*]:sr-only">
          <ProductMark className="text-sidebar-accent-foreground" />
          <div className="min-w-0 leading-tight">
            <p className="truncate font-title">{t.appName}</p>
            <p className="truncate text-2xs text-sidebar-muted">{t.appSubtitle}</p>
          </div>
        </div>
      </SidebarHeader>
      <SidebarContent>
        {items.length > 0 && (
          <nav aria-label={t.navigation}>
            {NAV_GROUPS.map(({ id, label }) => (
              <NavGroup
                key={id}
                label={t[label]}
                items={items.filter(({ group }) => group === id)}
                activePath={activePath}
              />
            ))}
          </nav>
        )}
      </SidebarContent>
      <SidebarFooter className="border-t border-sidebar-border">
        <NavUser />
      </SidebarFooter>
      <SidebarRail aria-label={railName} title={railName} />
    </Sidebar>
  );
}

/**
 * Gets the items of one group, already filtered. Its label is translated by the caller, while
 * those of the items are translated here.
 */
function NavGroup({
  label,
  items,
  activePath,
}: {
  readonly label: string;
  readonly items: readonly NavItem[];
  readonly activePath: string | undefined;
}) {
  const t = useStrings();
  // A group of which the user has no item must not leave its heading behind.
  if (items.length === 0) return null;
  return (
    <SidebarGroup className="pt-0 pb-near">
      <SidebarGroupLabel>{label}</SidebarGroupLabel>
      <SidebarGroupContent>
        <SidebarMenu>
          {items.map(({ path, label, icon: Icon }) => {
            // Sets both the look and `aria-current`, so that a screen reader hears the same page
            // that is highlighted.
            const isActive = path === activePath;
            return (
              <SidebarMenuItem key={path}>
                <SidebarMenuButton
                  render={<Link to={path} />}
                  isActive={isActive}
                  aria-current={isActive ? "page" : undefined}
                  tooltip={t[label]}
                >
                  <Icon />
                  <span>{t[label]}</span>
                </SidebarMenuButton>
              </SidebarMenuItem>
            );
          })}
        </SidebarMenu>
      </SidebarGroupContent>
    </SidebarGroup>
  );
}
