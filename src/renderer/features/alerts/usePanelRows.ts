/*
 * Lays the results of a panel's own actions over the latest view. `actOn` runs an action and
 * stores its result under the alert's id, and `rowsOf` merges those results into the listed alerts
 * on each render.
 */
import { useState } from "react";
import type { AlertActions } from "#ui/features/alerts/alert-store.ts";
import type { TillAlert, TillAlertView } from "#ui/features/alerts/till-alert.ts";

export type AlertSection = "branch" | "forYou";

interface ReviewedHere {
  readonly section: AlertSection;
  readonly alert: TillAlert;
}

/** Remembers what was done in one panel, so that a refresh neither removes a reviewed row nor restores an archived one. */
export function usePanelRows(view: TillAlertView | undefined, act: AlertActions["act"]) {
  const [archivedIds, setArchivedIds] = useState<ReadonlySet<string>>(new Set());
  const [reviewed, setReviewed] = useState<ReadonlyMap<string, ReviewedHere>>(new Map());
  const [busyId, setBusyId] = useState<string>();

  function rowsOf(section: AlertSection): readonly TillAlert[] {
    const listed = view?.[section] ?? [];
    // Reviewed rows that a refresh has dropped go to the end of their section: with a and b listed
    // and a reviewed, a refresh that lists only b gives b, a.
    const noLongerListed = [...reviewed.values()]
      .filter((entry) => entry.section === section && !listed.some(({ id }) => id === entry.alert.id))
      .map(({ alert }) => alert);
    return [...listed.map((alert) => reviewed.get(alert.id)?.alert ?? alert), ...noLongerListed].filter(
      ({ id }) => !archivedIds.has(id),
    );
  }

  async function actOn(section: AlertSection, id: string, action: "review" | "archive"): Promise<void> {
    setBusyId(id);
    const result = await act(id, action);
    setBusyId(undefined);
    // Offline and failed outcomes carry no alert, so the row stays as it was. A conflict does
    // carry one and is stored like a review.
    if (!("alert" in result)) return;
    if (action === "archive") setArchivedIds((ids) => new Set(ids).add(id));
    else setReviewed((entries) => new Map(entries).set(id, { section, alert: result.alert }));
  }

  return { rowsOf, actOn, busyId };
}
