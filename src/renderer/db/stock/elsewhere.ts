import { invoke, log } from "#bridge/page/client.ts";
import { type ErrorCode, toAppError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";

const answerSchema = z.object({
  readAt: z.string(),
  items: z.array(z.object({ storeId: z.string(), storeName: z.string(), variantId: z.string(), onHand: z.number() })),
});

export type StockElsewhere =
  | ({ readonly kind: "ok" } & z.output<typeof answerSchema>)
  | { readonly kind: "offline" }
  | { readonly kind: "unavailable"; readonly code: ErrorCode };

/** What the other branches hold of a product. Only head office knows. Never rejects. */
export async function stockElsewhere(productId: string, userId: string): Promise<StockElsewhere> {
  try {
    return { kind: "ok", ...answerSchema.parse(await invoke("stock:elsewhere", { productId, userId })) };
  } catch (error) {
    const { code } = toAppError(error);
    if (code === "NETWORK_UNAVAILABLE") return { kind: "offline" };
    log.warn("stock", "other branches could not be read", { code });
    return { kind: "unavailable", code };
  }
}
