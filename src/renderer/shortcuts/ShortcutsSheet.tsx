import {
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export interface ShortcutRow {
  /** As written on the keys: Ctrl+K. */
  readonly keys: string;
  readonly what: string;
}

/** Lists the shortcuts of the current screen. */
export function ShortcutsSheet({
  open,
  onOpenChange,
  rows,
}: {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly rows: readonly ShortcutRow[];
}) {
  const t = useStrings();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-112">
        <DialogHeader>
          <DialogTitle>{t.shortcutsTitle}</DialogTitle>
          <DialogDescription>{t.shortcutsNote}</DialogDescription>
        </DialogHeader>
        <DialogScrollBody>
          <ShortcutList rows={rows} />
        </DialogScrollBody>
      </DialogContent>
    </Dialog>
  );
}

const ShortcutList = ({ rows }: { readonly rows: readonly ShortcutRow[] }) => (
  <dl>
    {rows.map(({ keys, what }) => (
      <div key={keys} className="flex min-h-row-dense items-center justify-between gap-group border-b last:border-b-0">
        <dt>{what}</dt>
        <dd>
          <Kbd>{keys}</Kbd>
        </dd>
      </div>
    ))}
  </dl>
);
