import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import type { Money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Shows nothing unless something is owed. `children` are its action. */
export function OwedNotice({ owed, children }: { readonly owed: Money | undefined; readonly children?: ReactNode }) {
  const t = useStrings();
  if (!owed || owed.amount <= 0) return null;
  return (
    <Alert variant="warning" role="status">
      <TriangleAlert />
      <div className="flex items-center justify-between gap-field">
        <p>
          <MoneyText money={owed} className="block text-2xl leading-none *:first:font-figure" /> {t.shelvesOwes}
        </p>
        {children}
      </div>
    </Alert>
  );
}
