import PackageCheck from "lucide-react/icons/package-check";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface HandOverButtonProps extends ButtonProps {
  /** On a garment's own button: its number, which tells a screen reader this button from those of the other garments. */
  readonly garmentNumber?: string;
}

export function HandOverButton({ garmentNumber, ...props }: HandOverButtonProps) {
  const t = useStrings();
  return (
    <Button aria-label={garmentNumber && `${t.shelvesHandOver} ${garmentNumber}`} {...props}>
      <PackageCheck />
      {t.shelvesHandOver}
    </Button>
  );
}
