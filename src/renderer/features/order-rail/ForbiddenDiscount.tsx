import type { Money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { FieldError } from "#ui/components/Field.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface ForbiddenDiscountProps {
  /** Or what was typed, if that is no amount. */
  readonly discount: Money | string;
  readonly disabled: boolean;
  readonly onRemove: () => void;
}

/** A discount that a colleague gave and this user may not. The order can be taken once it is removed. */
export function ForbiddenDiscount({ discount, disabled, onRemove }: ForbiddenDiscountProps) {
  const t = useStrings();
  return (
    <div data-needs-attention className="grid justify-items-start gap-tight">
      <p>
        {t.orderDiscount} {typeof discount === "string" ? <bdi>{discount}</bdi> : <MoneyText money={discount} />}
      </p>
      <FieldError>{t.orderDiscountNotAllowed}</FieldError>
      <Button variant="outline" size="sm" disabled={disabled} onClick={onRemove}>
        {t.orderDiscountRemove}
      </Button>
    </div>
  );
}
