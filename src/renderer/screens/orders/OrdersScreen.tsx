/*
 * Lays out the list of orders with its search box, filters and results. All of them work on the
 * one model from `useOrdersScreen`: the controls send their changes to it, and the results are
 * drawn from it. The scan box ties the search to the page, with its props on the search field, its
 * key handler on the screen body and its ref on the results.
 */
import Plus from "lucide-react/icons/plus";
import { ORDER_STATUSES } from "#shared/business/orders/order-status.ts";
import { ORDER_PAYMENT_STATUSES } from "#shared/constants/catalogue.ts";
import { BusinessLineChips } from "#ui/components/BusinessLineChips.tsx";
import { ChipGroup } from "#ui/components/ChipGroup.tsx";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { FilterSelect } from "#ui/components/FilterSelect.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { ReceiptNote } from "#ui/features/ticket-lookup/ReceiptNote.tsx";
import { useScanBox } from "#ui/hooks/useScanBox.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { OrderResults } from "#ui/screens/orders/OrderResults.tsx";
import { type OrdersModel, useOrdersScreen } from "#ui/screens/orders/useOrdersScreen.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { orderStatusLabel, paymentStatusLabel } from "#ui/strings/statuses.ts";

export function OrdersScreen() {
  const t = useStrings();
  const model = useOrdersScreen();
  // `brand` and `takers` can be missing at first; the date range and the taker filter wait for
  // both, while search and chips are there from the start. With a single taker the select is left
  // out, unless a taker is already being filtered on: then it has to stay, so that the filter can
  // be seen and changed.
  const { search, filters, filter, brand, zone, takers } = model;
  // Asks the same route that the button leads to, so nobody is offered a link to a screen that is
  // not open to them.
  const mayCreate = isOpenTo(ROUTES.newOrder, useRouteAccess());
  // The key handler goes on the whole body and not just on the field, so that keys pressed while
  // another control in the body has the focus reach it as well.
  const { boxProps, results, onKeyDown } = useScanBox(search);

  return (
    <Screen>
      <ScreenHeader title={t.ordersTitle}>
        {mayCreate && (
          <ButtonLink to={ROUTES.newOrder.path} size="sm">
            <Plus />
            {t.orderNewTitle}
          </ButtonLink>
        )}
      </ScreenHeader>
      <ScreenBody className="grid grid-cols-1 content-start gap-near" onKeyDown={onKeyDown}>
        <FilterBar appliedCount={model.appliedCount} onClear={() => model.clearAll()} chips={<Chips model={model} />}>
          <FilterSearch {...boxProps} placeholder={t.ordersSearchPlaceholder} hint={t.ordersSearchHint} />
          {/* Both at once, because the second takes room from the first. */}
          {brand && takers && (
            <>
              <FilterDateRange
                value={filters.range}
                onChange={(range) => filter({ range })}
                calendarSystem={brand.calendarSystem}
                countryCode={brand.countryCode}
                zone={zone}
                label={t.ordersColumnTaken}
              />
              {(takers.length > 1 || filters.takenByIds.length > 0) && (
                <FilterSelect
                  label={t.ordersFilterTakenBy}
                  options={takers.map(({ id, name }) => ({ value: id, label: name }))}
                  value={filters.takenByIds[0] ?? ""}
                  onChange={(id) => model.filterByTaker(id)}
                />
              )}
            </>
          )}
        </FilterBar>
        <div ref={results} aria-live="polite" aria-busy={!model.list} className="grid grid-cols-1 gap-near">
          <OrderResults model={model} />
          {model.list && <ReceiptNote term={model.list.term} className="text-center" />}
        </div>
      </ScreenBody>
    </Screen>
  );
}

/**
 * The filters that `FilterBar` shows as chips. Each group reads its own list from `filters` and
 * sends back a patch holding just that key, so a new group needs its own key in both places.
 */
function Chips({ model: { filters, filter, brand } }: { readonly model: OrdersModel }) {
  const t = useStrings();
  // Until the brand is there this list is empty, which lets the work and payment chips be used
  // without waiting for it.
  const lines = brand?.enabledBusinessLines ?? [];
  return (
    <>
      <ChipGroup
        label={t.ordersColumnWork}
        all={ORDER_STATUSES}
        labelOf={orderStatusLabel}
        value={filters.workStatuses}
        onChange={(workStatuses) => filter({ workStatuses })}
      />
      <ChipGroup
        label={t.ordersColumnPayment}
        all={ORDER_PAYMENT_STATUSES}
        labelOf={paymentStatusLabel}
        value={filters.paymentStatuses}
        onChange={(paymentStatuses) => filter({ paymentStatuses })}
      />
      <BusinessLineChips
        lines={lines}
        value={filters.businessLines}
        onChange={(businessLines) => filter({ businessLines })}
      />
    </>
  );
}
