import ArrowLeftRight from "lucide-react/icons/arrow-left-right";
import ChevronsUpDown from "lucide-react/icons/chevrons-up-down";
import Clock from "lucide-react/icons/clock";
import LogOut from "lucide-react/icons/log-out";
import Wallet from "lucide-react/icons/wallet";
import { useState } from "react";
import { Link, useNavigate } from "react-router";
import { salaryTermsOf } from "#shared/business/pay/salary-accrual.ts";
import { cn } from "#ui/components/cn.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "#ui/components/DropdownMenu.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { SidebarMenu, SidebarMenuButton, SidebarMenuItem } from "#ui/components/Sidebar.tsx";
import { leaveTypedWork } from "#ui/components/typed-work.ts";
import { SwitchStaffDialog } from "#ui/features/staff-switch/SwitchStaffDialog.tsx";
import { CLOCK_PATH, ROUTES } from "#ui/routes/route-table.ts";
import { useAccountActions } from "#ui/screens/shell/useAccountActions.ts";
import { useActiveStoreName } from "#ui/screens/shell/useActiveStoreName.ts";
import { useSession } from "#ui/session/session-value.ts";
import { CTRL_SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import { useCtrlShortcut } from "#ui/shortcuts/use-shortcut.ts";
import { roleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The signed-in user, with the account menu. */
export function NavUser() {
  const t = useStrings();
  const { user, signOut } = useSession();
  const navigate = useNavigate();
  const { clock, switchStaff } = useAccountActions();
  const storeName = useActiveStoreName();
  const [isSwitching, setSwitching] = useState(false);
  useCtrlShortcut("clock", () => void navigate(CLOCK_PATH), clock);
  useCtrlShortcut("switchStaff", () => setSwitching(true), switchStaff && !isSwitching);

  if (!user) return null;
  const isSalaried = salaryTermsOf(user) !== undefined;
  return (
    <>
      <NavUserView
        name={user.name}
        role={roleLabel(user.role, t)}
        storeName={storeName}
        hasMyPay={isSalaried}
        hasClock={clock}
        onSwitchStaff={switchStaff ? () => setSwitching(true) : undefined}
        onSignOut={() => leaveTypedWork(() => void signOut())}
      />
      {isSwitching && <SwitchStaffDialog onClose={() => setSwitching(false)} />}
    </>
  );
}

interface NavUserViewProps {
  readonly name: string;
  readonly role: string;
  readonly storeName: string | undefined;
  readonly hasMyPay: boolean;
  readonly hasClock: boolean;
  readonly onSwitchStaff: (() => void) | undefined;
  readonly onSignOut: () => void;
}

function NavUserView({ name, role, storeName, hasMyPay, hasClock, onSwitchStaff, onSignOut }: NavUserViewProps) {
  const t = useStrings();
  return (
    <SidebarMenu>
      <SidebarMenuItem>
        <DropdownMenu>
          <DropdownMenuTrigger render={<SidebarMenuButton size="lg" />}>
            <Initial name={name} />
            <Person
              name={name}
              role={role}
              className="group-data-[collapsible=icon]/sidebar:sr-only *:last:text-sidebar-muted"
            />
            <ChevronsUpDown className="size-4! group-data-[collapsible=icon]/sidebar:hidden" />
          </DropdownMenuTrigger>
          <DropdownMenuContent side="inline-end" align="end" className="min-w-64">
            <div className="flex items-center gap-field px-2.5 py-near">
              <Initial name={name} />
              <Person name={name} role={role} storeName={storeName} className="*:last:text-muted-foreground" />
            </div>
            <DropdownMenuSeparator />
            {(hasMyPay || hasClock || onSwitchStaff) && (
              <>
                <DropdownMenuGroup>
                  {hasMyPay && (
                    <DropdownMenuItem render={<Link to={ROUTES.myPay.path} />}>
                      <Wallet />
                      {t.myPayTitle}
                    </DropdownMenuItem>
                  )}
                  {hasClock && (
                    <DropdownMenuItem
                      render={<Link to={CLOCK_PATH} />}
                      aria-keyshortcuts={CTRL_SHORTCUTS.clock.ariaKeyShortcuts}
                    >
                      <Clock />
                      {t.clockOpen}
                      <Kbd className="ms-auto">{CTRL_SHORTCUTS.clock.label}</Kbd>
                    </DropdownMenuItem>
                  )}
                  {onSwitchStaff && (
                    <DropdownMenuItem
                      onClick={onSwitchStaff}
                      aria-keyshortcuts={CTRL_SHORTCUTS.switchStaff.ariaKeyShortcuts}
                    >
                      <ArrowLeftRight />
                      {t.switchOpen}
                      <Kbd className="ms-auto">{CTRL_SHORTCUTS.switchStaff.label}</Kbd>
                    </DropdownMenuItem>
                  )}
                </DropdownMenuGroup>
                <DropdownMenuSeparator />
              </>
            )}
            <DropdownMenuItem onClick={onSignOut}>
              <LogOut className="mirrored" />
              {t.signOut}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </SidebarMenuItem>
    </SidebarMenu>
  );
}

const Person = ({
  name,
  role,
  storeName,
  className,
}: Pick<NavUserViewProps, "name" | "role"> &
  Partial<Pick<NavUserViewProps, "storeName">> & {
    readonly className: string;
  }) => (
  <span className={cn("grid min-w-0 flex-1 text-start leading-tight", className)}>
    <bdi className="figure-box truncate font-label">{name}</bdi>
    {/* Each in its own direction, and together in the page's. */}
    <span className="truncate text-2xs">
      <bdi>{role}</bdi>
      {storeName && " · "}
      <bdi>{storeName}</bdi>
    </span>
  </span>
);

/** The first letter of the name, as an avatar. */
const Initial = ({ name }: { readonly name: string }) => (
  <span
    aria-hidden
    className="grid size-8 shrink-0 place-items-center rounded-control bg-sidebar-accent font-title text-sidebar-accent-foreground"
  >
    {(Array.from(name)[0] ?? "").toUpperCase()}
  </span>
);
