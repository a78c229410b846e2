import { act, type ReactNode } from "react";
import { createMemoryRouter, RouterProvider, useLocation } from "react-router";
import { vi } from "vitest";
import type { AppInfo, SessionInfo, TerminalInfo } from "#bridge/contract.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { BootContext } from "#ui/boot/boot-value.ts";
import { ReplicationContext } from "#ui/boot/replication.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { IDLE, type ReplicationStatus } from "#ui/db/replication/status.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useAskBeforeNavigating } from "#ui/routes/leaving.ts";
import { SessionContext, type SessionValue } from "#ui/session/session-value.ts";
import { useScannerKeys } from "#ui/shortcuts/useScannerKeys.ts";
import { BUILD_LANGUAGE, LanguageProvider } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";

/** The texts of the language that tests render in. */
export const WORDS = stringsFor(BUILD_LANGUAGE);

export const PERSON: User = documentFor("users", {
  id: "u",
  name: "Ali",
  brandId: "b",
  storeIds: ["s"],
  role: "cashier",
  active: true,
  deletedAt: "",
});

interface ScreenContext {
  readonly database: TillDatabase;
  readonly terminal?: Partial<TerminalInfo>;
  readonly session?: Partial<SessionValue>;
  readonly status?: Partial<ReplicationStatus>;
}

/** Renders a screen inside the application's providers. By default the terminal is paired and a user is signed in. */
export function renderScreen(screen: ReactNode, first: ScreenContext) {
  let pathname = "";
  /** What the shell does around every screen. */
  function Shell() {
    useScannerKeys();
    useAskBeforeNavigating();
    ({ pathname } = useLocation());
    return null;
  }
  const page = (
    <>
      <Shell />
      {screen}
    </>
  );
  const router = createMemoryRouter([{ path: "*", element: page }], {
    initialEntries: ["/before", "/here"],
  });
  const inFrame = ({ database, terminal, session, status }: ScreenContext) => (
    <LanguageProvider>
      <BootContext
        value={{
          database,
          terminal: { provisioned: true, brandId: "b", storeId: "s", deviceCode: "T1", ...terminal } as TerminalInfo,
          appInfo: { isPackaged: true, logPath: "main.log" } as AppInfo,
        }}
      >
        <ReplicationContext value={{ ...IDLE, ...status }}>
          <SessionContext value={{ ...SIGNED_IN, ...session } as SessionValue}>
            <RouterProvider router={router} useTransitions={false} />
          </SessionContext>
        </ReplicationContext>
      </BootContext>
    </LanguageProvider>
  );
  const { container, rerender } = renderComponent(inFrame(first));
  return {
    container,
    pathname: () => pathname,
    /** As the mouse's side button does. */
    goBack: () => act(() => void router.navigate(-1)),
    /** Renders again with other provider values. */
    change: (context: Partial<ScreenContext>) => rerender(inFrame({ ...first, ...context })),
    remove: () => rerender(null),
  };
}

/** The session of another user than `PERSON`. */
export const sessionOf = (user: User, activeStoreId: string): Partial<SessionValue> => ({
  session: { user: { userId: user.id, name: user.name }, mustChangePassword: false, activeStoreId } as SessionInfo,
  user,
});

/** The last button whose name starts with the text, so that a dialog's wins over the screen's. */
export const buttonNamed = (text: string): HTMLButtonElement | undefined =>
  [...document.querySelectorAll("button")].findLast((button) =>
    (button.getAttribute("aria-label") ?? button.textContent).startsWith(text),
  );

/** Waits until the button is there and enabled. */
export async function pressButton(text: string): Promise<void> {
  await vi.waitUntil(() => buttonNamed(text)?.disabled === false);
  await act(async () => buttonNamed(text)?.click());
}

const SIGNED_IN: Partial<SessionValue> = {
  status: "signed-in",
  session: { user: { userId: "u", name: "Ali" }, mustChangePassword: false, activeStoreId: "s" } as SessionInfo,
  user: PERSON,
  roleConfigs: [],
  authorizationReady: true,
  can: () => true,
};
