import { useCallback } from "react";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { resolveProfilePrompt } from "#shared/business/workshop/business-line-workflow.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { ProfilePromptMode } from "#shared/constants/catalogue.ts";
import { appError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { attributeChain$, designLayers$, summaryGroups$ } from "#ui/db/catalogue/attribute-chain.ts";
import { createInlineOption, type InlineOption } from "#ui/db/catalogue/inline-option.ts";
import { profilesForLine$ } from "#ui/db/customer-profiles/profiles.ts";
import { findStore$ } from "#ui/db/readers.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useFreshStream, useStream, useTolerantStream, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

/** The line's order form at the active store. Never another line's, so nothing is ever priced by the wrong one. */
export function useAttributeChain(businessLine: BusinessLine | undefined): AttributeChain | undefined {
  const { brandId } = useBoot().terminal;
  const storeId = useSession().session?.activeStoreId;
  return useFreshStream(attributeChain$, brandId && storeId && businessLine && { brandId, storeId, businessLine });
}

/** What the line's garments are pictured with. An order can be taken without, so a failure is only displayed. */
export function useDesignLayers(businessLine: BusinessLine | undefined) {
  const { brandId } = useBoot().terminal;
  const line = brandId && businessLine && { brandId, businessLine };
  return useTolerantStreamState("the design layers could not be read", designLayers$, line);
}

export const useOrdersListSummaryGroups = () => useStream(summaryGroups$, useBoot().terminal.brandId);

export function useInlineOptionCreator() {
  const { database, terminal } = useBoot();
  const { brandId } = terminal;
  const { can } = useSession();
  const getActor = useActor();
  const createOption = useCallback(
    async (option: InlineOption) => {
      const actor = getActor();
      if (brandId && actor.userId) return createInlineOption(database, { brandId, actor }, option);
      throw appError("NOT_AUTHENTICATED", "A signed-in user and a paired brand are required.");
    },
    [database, brandId, getActor],
  );
  return { canCreateInline: can("catalogue.create_inline"), createOption };
}

const NO_PROFILES: readonly CustomerProfile[] = [];

/**
 * The customer's saved measurements for the line. An order can be taken without them, so a failure is only displayed.
 */
export function useCustomerProfiles(customerId: string | undefined, businessLine: BusinessLine | undefined) {
  const { brandId } = useBoot().terminal;
  const owner = brandId && customerId && businessLine && { brandId, customerId, businessLine };
  const read = useTolerantStreamState("the saved profiles could not be read", profilesForLine$, owner);
  return { profiles: read.status === "ready" ? read.value : NO_PROFILES, failed: read.status === "failed" };
}

export function useProfilePrompt(businessLine: BusinessLine | undefined): ProfilePromptMode {
  const brand = useBrand();
  const storeId = useSession().session?.activeStoreId;
  const store = useTolerantStream("the branch profile-prompt setting could not be read", findStore$, storeId);
  return businessLine ? resolveProfilePrompt(brand?.businessLineWorkflow, store?.profilePrompt, businessLine) : "off";
}
