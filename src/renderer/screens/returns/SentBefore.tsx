import type { ReturnBody } from "#ui/db/returns/return-body.ts";
import { Notice } from "#ui/screens/returns/pieces.tsx";
import { returnReasonLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface SentPiece extends Pick<ReturnBody["lines"][number], "reason" | "note" | "disposition"> {
  readonly label: string;
}

/** What is recorded instead of what was entered now: a request without an answer is sent again as it is. */
export function SentBefore({ pieces }: { readonly pieces: readonly SentPiece[] }) {
  const t = useStrings();
  return (
    <Notice role="status">
      <p>{t.retSentBefore}</p>
      <ul>
        {pieces.map(({ label, reason, note, disposition }) => (
          <li key={label} className="wrap-anywhere">
            <bdi>{label}</bdi>: {returnReasonLabel(reason, t)} · {note && <bdi>{note} · </bdi>}
            {disposition === "restock" ? t.retRestock : t.retDamaged}
          </li>
        ))}
      </ul>
    </Notice>
  );
}
