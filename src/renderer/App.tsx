import type { ReactNode } from "react";
import { type BootValue, useBoot } from "#ui/boot/boot-value.ts";
import { BootGate } from "#ui/boot/BootGate.tsx";
import { ReplicationProvider } from "#ui/boot/ReplicationProvider.tsx";
import { CountryContext } from "#ui/components/country.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { AppRoutes } from "#ui/routes/AppRoutes.tsx";
import { useAskBeforeNavigating, useAskBeforeQuitting } from "#ui/routes/leaving.ts";
import { LanguagePreference } from "#ui/session/LanguagePreference.tsx";
import { OrderSettler } from "#ui/session/OrderSettler.tsx";
import { SessionProvider } from "#ui/session/SessionProvider.tsx";

export function App({ booting }: { readonly booting: Promise<BootValue> }) {
  useAskBeforeNavigating();
  useAskBeforeQuitting();
  return (
    <BootGate booting={booting}>
      <AppFrame />
    </BootGate>
  );
}

function AppFrame() {
  const { database, terminal } = useBoot();
  return (
    <ReplicationProvider database={database} terminal={terminal}>
      <SessionProvider database={database} terminal={terminal}>
        <LanguagePreference />
        <OrderSettler />
        <BrandCountry>
          <AppRoutes />
        </BrandCountry>
      </SessionProvider>
    </ReplicationProvider>
  );
}

const BrandCountry = ({ children }: { readonly children: ReactNode }) => (
  <CountryContext value={useBrand()?.countryCode}>{children}</CountryContext>
);
