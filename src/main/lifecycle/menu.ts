import type { SessionUser } from "#bridge/contract.ts";
import type { Session } from "#main/auth/session.ts";
import type { BuildMode } from "#main/dev/build-mode.ts";
import type { MenuDefinition, Shell } from "#main/shell/shell.ts";
import type { UserRole } from "#shared/constants/roles.ts";

const DEV_TOOLS_ROLES: readonly string[] = ["store_manager", "brand_admin", "platform_admin"] satisfies UserRole[];

/**
 * The developer tools can send any request that the page can, a sign-in under any role included. An installed till
 * therefore offers them only while a manager or an administrator is signed in.
 */
export function applyApplicationMenu(shell: Shell, mode: BuildMode, session: Pick<Session, "onUserChange">): void {
  const isDevServer = mode.devServerUrl !== null;
  shell.setMenu(template(isDevServer, !mode.isPackaged));
  if (!mode.isPackaged) return;
  session.onUserChange((user) => {
    const allowsDevTools = mayOpenDevTools(user);
    shell.setMenu(template(isDevServer, allowsDevTools));
    if (!allowsDevTools) for (const { page } of shell.windows()) page.closeDevTools();
  });
}

const mayOpenDevTools = (user: SessionUser | null): boolean => user !== null && DEV_TOOLS_ROLES.includes(user.role);

function template(isDevServer: boolean, allowsDevTools: boolean): readonly MenuDefinition[] {
  return [
    { label: "File", items: ["quit"] },
    { label: "Edit", items: ["undo", "redo", "separator", "cut", "copy", "paste", "selectAll"] },
    {
      label: "View",
      items: [...(isDevServer ? (["reload", "forceReload", "separator"] as const) : []), "toggleDevTools"],
      disabled: allowsDevTools ? [] : ["toggleDevTools"],
    },
  ];
}
