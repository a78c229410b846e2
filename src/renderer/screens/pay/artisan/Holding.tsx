/*
 * Lists the garments an artisan has in hand, with customer and due date, a page at a time. An
 * undefined list is treated as still loading and an empty one as nothing held, so callers must
 * keep the two apart.
 */
import { Badge } from "#ui/components/Badge.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { LinkedRow } from "#ui/components/LinkedRow.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { TableCell, TableHead } from "#ui/components/Table.tsx";
import { GarmentName } from "#ui/features/workshop/GarmentName.tsx";
import { OverdueBadge } from "#ui/features/workshop/lane-pieces.tsx";
import type { ArtisanRecord } from "#ui/screens/pay/artisan/useArtisanRecord.ts";
import { PayTable, usePages } from "#ui/screens/pay/PayTable.tsx";
import { Block, Count } from "#ui/screens/pay/pieces.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

export function Holding({ desk, held }: { readonly desk: PayDesk; readonly held: ArtisanRecord["holding"] }) {
  const t = useStrings();
  // Hooks must run on each render, so paging is called before the loading check and gets an empty
  // list until the real one comes.
  const { shown, showMore } = usePages(held ?? []);
  // Counts `held`, not `shown`, so the badge gives the full number even when later pages are not
  // open. While loading there is no badge, which avoids a misleading 0.
  const heading = (
    <>
      {t.designHoldingNow}
      {held && (
        <Badge variant="secondary" className="ms-near">
          <Count value={held.length} />
        </Badge>
      )}
    </>
  );
  // The due column hides in narrow containers. Its cells below carry the same class, and the two
  // must change together or the columns no longer line up.
  const heads = (
    <>
      <TableHead>{t.garmentsColumnTicket}</TableHead>
      <TableHead>{t.garmentsColumnCustomer}</TableHead>
      <TableHead className="@max-xs:hidden">{t.garmentsColumnDue}</TableHead>
    </>
  );
  // The order of the checks matters: `held.length` can be read only after the undefined case is
  // gone. An empty array is truthy, so it gets past the first check and reaches the notice.
  return (
    <Block heading={heading}>
      <Caption>{t.designArtisanHoldingLive}</Caption>
      {!held ? (
        <ScreenLoading />
      ) : held.length === 0 ? (
        <EmptyNotice title={t.designArtisanHoldingNothing} hint={t.designArtisanHoldingNothingHint} />
      ) : (
        <PayTable heads={heads} onShowMore={showMore}>
          {shown.map(({ garment, order, dueDate, overdue }) => (
            <LinkedRow key={garment.id}>
              <TableCell>
                <GarmentName garment={garment} order={order}>
                  {overdue && <OverdueBadge />}
                </GarmentName>
              </TableCell>
              <TableCell>
                <bdi>{order.customerName}</bdi>
              </TableCell>
              <TableCell className="@max-xs:hidden">
                {dueDate && <Latin>{dayText(dueDate, desk.brand)}</Latin>}
              </TableCell>
            </LinkedRow>
          ))}
        </PayTable>
      )}
    </Block>
  );
}
