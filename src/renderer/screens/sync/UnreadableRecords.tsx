/*
 * Lists the records with their technical name, and with a label before it where one is known. A
 * record without a label therefore still has a line that can be quoted: "users c1" follows Sara's
 * name, while "users c2" stands alone.
 */
import { Card, CardContent } from "#ui/components/Card.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { SectionHeading } from "#ui/components/SectionHeading.tsx";
import { DocumentName } from "#ui/screens/sync/RefusedWrites.tsx";
import type { UnreadableRecord } from "#ui/screens/sync/useSyncScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Names what a newer till has written at head office. The ids are for head office, should an update not help. */
export function UnreadableRecords({ records }: { readonly records: readonly UnreadableRecord[] }) {
  const t = useStrings();
  // The list stops growing at `max-h-60` and scrolls within the card, so many records do not push
  // the cards below out of reach.
  return (
    <Card>
      <CardContent className="grid gap-field">
        <SectionHeading title={t.syncUnreadableTitle} intro={t.syncUnreadableIntro} />
        <ul ref={scrollStop} className="grid max-h-60 gap-near overflow-y-auto">
          {records.map(({ id, label, technicalName }) => (
            <li key={id} className="flex flex-wrap items-baseline gap-x-field">
              {label && (
                <span>
                  <DocumentName {...label} />
                </span>
              )}
              <Latin className="font-mono text-muted-foreground">{technicalName}</Latin>
            </li>
          ))}
        </ul>
      </CardContent>
    </Card>
  );
}
