import { act, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { createCustomerProfile } from "#ui/db/customer-profiles/profiles.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { useAttributeChain, useCustomerProfiles } from "#ui/hooks/order-form.ts";
import { renderScreen } from "#ui/screens/testing.tsx";

test("no frame of an order shows the previous order's form or measurements", async () => {
  const { database, context } = await openTestCounter();
  const { brandId } = context;
  await database.attribute_groups.insert(
    documentFor("attribute_groups", { id: "hem", label: "Hem", businessLine: "womens", brandId, deletedAt: "" }),
  );
  const values = [
    { fieldId: "chest", groupId: "style", groupLabel: "Style", inputType: "NUMBER", numberValue: 90 },
  ] as const;
  await createCustomerProfile(database, context, { customerId: "omid", businessLine: "mens", label: "Eid", values });

  const frames: string[] = [];
  function Order() {
    const [[customerId, line], setOrder] = useState<[string, BusinessLine]>(["omid", "mens"]);
    const groups = useAttributeChain(line)?.groups ?? [];
    const { profiles } = useCustomerProfiles(customerId, line);
    const shown = [customerId, ...[...groups, ...profiles].map(({ label }) => label)].join(" ");
    frames.push(shown);
    return <button onClick={() => setOrder(["sara", "womens"])}>{shown}</button>;
  }
  const { container, remove } = renderScreen(<Order />, { database, terminal: { brandId } });
  onTestFinished(remove);

  await vi.waitFor(() => expect(container.textContent).toBe("omid Style Eid"));
  act(() => container.querySelector("button")?.click());
  await vi.waitFor(() => expect(container.textContent).toBe("sara Hem"));
  expect(new Set(frames.filter((frame) => frame.startsWith("sara")))).toEqual(new Set(["sara", "sara Hem"]));
});
