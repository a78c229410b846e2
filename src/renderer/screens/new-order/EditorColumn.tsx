/*
 * Fills the working column of a new order with whichever editor the draft is ready for.
 * EditorColumn puts the notices on top, adds the goods/other switch where the order sells goods,
 * and hands the rest to Pane. Pane checks the draft in a fixed order and returns at the first
 * thing that is missing, so the later branches can rely on the earlier ones. Both work from the
 * one model they are given and keep no state of their own.
 */
import Info from "lucide-react/icons/info";
import Shirt from "lucide-react/icons/shirt";
import { chainIsEmpty } from "#shared/business/pricing/attribute-chain.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Empty, EmptyDescription, EmptyHeader } from "#ui/components/Empty.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { addGoodsItems, type GoodsItem } from "#ui/db/orders/draft-goods.ts";
import { revealGoodsLine } from "#ui/screens/new-order/focus.ts";
import { GarmentEditor } from "#ui/screens/new-order/GarmentEditor.tsx";
import { GoodsPanel } from "#ui/screens/new-order/GoodsPanel.tsx";
import { FormNotices, Notice } from "#ui/screens/new-order/Notices.tsx";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function EditorColumn({ model }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  const { editor, saving } = model;
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <FormNotices model={model} />
      {model.order.sellsGoods && (
        <div className="mx-field mt-near w-fit">
          <Segmented
            label={t.goodsModeLabel}
            options={[
              { value: "goods", label: t.goodsModeGoods, showsScanBox: true },
              { value: "other", label: t.goodsModeOther },
            ]}
            value={editor.mode}
            disabled={saving}
            onChange={editor.setMode}
          />
        </div>
      )}
      <Pane model={model} />
    </div>
  );
}

function Pane({ model }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  const { brand, store, order, editor, writer, saving } = model;
  const { draft, chain } = order;

  // Reveals the last of the lines that came back from the write. `at(-1)` is undefined for an
  // empty result, so a write that added nothing moves nothing on the screen.
  async function addGoods(items: readonly GoodsItem[]) {
    const added = await writer.attempt((database, id) => addGoodsItems(database, id, items));
    const last = added.at(-1);
    if (last) revealGoodsLine(last.orderDetailId);
  }

  // Has to stay first: it also narrows `businessLine` for the GarmentEditor at the end, which
  // requires one.
  if (!draft.businessLine) {
    return (
      <Alert role="status" className="m-field w-auto">
        <Info />
        {t.orderPickLineFirst}
      </Alert>
    );
  }
  // Goods need no attribute chain, so this comes before the chain is tested and goods can be added
  // while it is still loading. The key remounts the panel for another draft, which drops the
  // category browsed for the last one.
  if (editor.goodsMode) {
    return (
      <GoodsPanel
        key={draft.id}
        draftId={draft.id}
        brand={brand}
        storeId={store.id}
        stock={order.stock}
        lines={order.goods}
        disabled={saving}
        onAdd={addGoods}
      />
    );
  }
  // A chain that is absent is still on its way and shows as loading. One that is there but empty
  // is a catalogue with nothing in it, which gets the warning below.
  if (!chain || !order.isPriced) return <ScreenLoading />;
  if (chainIsEmpty(chain)) {
    return (
      <div role="status" className="p-field">
        <Notice tone="warning">{t.orderCatalogueEmpty}</Notice>
      </div>
    );
  }
  if (!editor.selected) {
    // The parked orders hide the button that the text points to.
    if (editor.showParked) return null;
    return (
      <Empty className="my-auto">
        <EmptyHeader>
          <Shirt />
          <EmptyDescription>{t.orderPickGarment}</EmptyDescription>
        </EmptyHeader>
      </Empty>
    );
  }
  return <GarmentEditor model={model} selected={editor.selected} chain={chain} businessLine={draft.businessLine} />;
}
