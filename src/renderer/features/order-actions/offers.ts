import { hasReturns, isCancellable, orderCancelObstacle } from "#shared/business/orders/cancelling.ts";
import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import { canTransitionOrderDetailStatus } from "#shared/business/workshop/garment-status.ts";
import { isAwaitingTrial, trialDayRefusal } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";

/* Decides which actions the summary, the finder's preview and their garment rows offer. */

type Can = (capability: Capability) => boolean;

/** A visible cancel button. With `refusal` it is disabled, and that text is shown under it. */
export interface CancelOffer {
  readonly refusal?: "retCancelHasReturns";
}

interface OrderOffers {
  /** Both the amend screen and the terms dialog. */
  readonly amend: boolean;
  readonly takePayment: boolean;
  readonly handOver: boolean;
  readonly returnGoods: boolean;
  readonly cancel: CancelOffer | undefined;
}

export function orderOffers({ order, garments, totals }: Omit<OrderView, "payments">, can: Can): OrderOffers {
  const isOpen = !order.cancelledAt;
  return {
    amend: isOpen && can("order.update"),
    takePayment: can("payment.record") && hasSomethingToPay({ order, totals }),
    handOver: isOpen && can("work.deliver") && garments.some(({ status }) => status === "ready_for_delivery"),
    returnGoods:
      isOpen &&
      can("inventory.return") &&
      garments.some(({ goodsLine, status }) => goodsLine && status !== "cancelled"),
    cancel: can("order.cancel") && hasSomethingToCancel({ order, garments }) ? cancelOffer(garments) : undefined,
  };
}

export const hasSomethingToPay = ({ order, totals }: Pick<OrderView, "order" | "totals">): boolean =>
  !order.cancelledAt && totals.computedBalanceDue.amount > 0;

export function hasSomethingToCancel({ order, garments }: Pick<OrderView, "order" | "garments">): boolean {
  const obstacle = orderCancelObstacle(order, garments);
  return obstacle !== "already" && obstacle !== "nothing_cancellable";
}

type GarmentOffers = Pick<OrderOffers, "handOver" | "cancel">;

/** A live garment on a cancelled order, added by a till that did not know of the cancellation, can be cancelled too. */
export function garmentOffers(garment: OrderDetail, can: Can): GarmentOffers {
  return {
    handOver: can("work.deliver") && canTransitionOrderDetailStatus(garment.status, "delivered"),
    cancel: can("order.cancel") && isCancellable(garment) ? cancelOffer([garment]) : undefined,
  };
}

export function trialOffers(garment: OrderDetail, order: Order, workflow: BusinessLineWorkflow | undefined, can: Can) {
  const isOpen = !order.cancelledAt;
  const isAwaiting = isOpen && isAwaitingTrial(garment, workflow, order.businessLine);
  return {
    isAwaiting,
    record: isAwaiting && mayRecordTrials(can),
    changeDate: isOpen && can("order.update") && !trialDayRefusal(garment, workflow, order.businessLine),
  };
}

export const mayRecordTrials = (can: Can): boolean => can("work.shelve") || can("work.deliver") || can("work.assign");

/** Whether a garment can be copied into a new draft at the active store. Goods have no answers to copy. */
export const canRepeat = (order: Order, garment: OrderDetail, activeStoreId: string | undefined, can: Can): boolean =>
  order.storeId === activeStoreId && can("order.create") && !garment.goodsLine;

/** A garment that a designer holds does not disable the button: the confirmation explains it and names the garment. */
const cancelOffer = (garments: readonly OrderDetail[]): CancelOffer =>
  garments.some(hasReturns) ? { refusal: "retCancelHasReturns" } : {};
