/*
 * Draws an icon button that reports the opposite of `isOpen` when pressed; it holds no state, so
 * its label and pressed look change only when the caller passes the new value back.
 */
import PanelRight from "lucide-react/icons/panel-right";
import { Button } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface LinksToggleProps {
  readonly isOpen: boolean;
  readonly onChange: (isOpen: boolean) => void;
}

/** Shows and hides the till links panel. */
export function LinksToggle({ isOpen, onChange }: LinksToggleProps) {
  const t = useStrings();
  const label = isOpen ? t.tdLinksHide : t.tdLinksShow;
  return (
    <Button
      variant="outline"
      size="icon-sm"
      aria-label={label}
      title={label}
      aria-pressed={isOpen}
      onClick={() => onChange(!isOpen)}
    >
      <PanelRight className="mirrored" />
    </Button>
  );
}
