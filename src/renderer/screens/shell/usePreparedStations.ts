import { useEffect } from "react";
import { switchMap, timer } from "rxjs";
import { useBoot } from "#ui/boot/boot-value.ts";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";

/** The delay lets the home screen and the reads for a new order load first. */
const DELAY_MS = 1500;

/** Reads the workshop's garments in the background, once somebody who can open a station has signed in. */
export function usePreparedStations(): void {
  const { database, terminal } = useBoot();
  const { brandId } = terminal;
  const storeId = useSession().session?.activeStoreId;
  const access = useRouteAccess();
  const hasStation = [ROUTES.garments, ROUTES.design, ROUTES.shelves].some((route) => isOpenTo(route, access));
  useEffect(() => {
    if (!hasStation || !brandId || !storeId) return undefined;
    const preparing = timer(DELAY_MS)
      .pipe(
        switchMap(() => import("#ui/db/workshop/prepare-stations.ts")),
        switchMap(({ prepareStations$ }) => prepareStations$(database, { brandId, storeId })),
      )
      // A failed read is restarted when a station opens, which then gets the error.
      .subscribe({ error: () => {} });
    return () => preparing.unsubscribe();
  }, [database, brandId, storeId, hasStation]);
}
