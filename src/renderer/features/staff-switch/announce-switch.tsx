import { useEffect } from "react";
import { toast } from "sonner";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { asUserId, newClientId } from "#ui/db/ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { clockInFromSession } from "#ui/features/attendance/clock-in.ts";
import { type BranchClock, punchDoneText } from "#ui/features/attendance/punch-texts.ts";
import type { Candidate } from "#ui/features/staff-switch/candidates.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

/** Longer than a plain toast, to leave time for its button. */
const OFFER_MS = 10_000;

let offer: { readonly userId: string; readonly toast: string | number } | undefined;

/** Takes the offer back when that person leaves the till: being signed in is the proof of who clocks in. */
export function useOfferEndsWith(userId: string | undefined): void {
  useEffect(
    () => () => {
      if (offer && offer.userId === userId) toast.dismiss(offer.toast);
    },
    [userId],
  );
}

/** Says who has the till now, and offers to clock them in if they are on the clock and still out. */
export function announceSwitch(database: TillDatabase, person: Candidate, at: (Branch & BranchClock) | undefined) {
  const title = translated((t) => fill(t.switchDone, { name: person.name }));
  if (!at || !person.clock || person.clock.clockedIn) {
    toast.success(title);
    return;
  }
  const clientPunchId = newClientId();
  const context = {
    brandId: at.brandId,
    storeId: at.storeId,
    actor: { userId: asUserId(person.id), name: person.name },
  };

  const clockIn = async () => {
    try {
      const punch = await clockInFromSession(database, clientPunchId, context);
      toast.success(translated((t) => punchDoneText(punch, at, t)));
    } catch (error) {
      log.warn("attendance", "could not clock in after a switch", { code: toAppError(error).code });
      toast.error(translated((t) => errorText(renderError(error, t))));
    }
  };
  const shown = toast.success(title, {
    description: translated((t) => t.switchDoneNotIn),
    action: { label: translated((t) => t.clockButtonIn), onClick: () => void clockIn() },
    duration: OFFER_MS,
  });
  offer = { userId: person.id, toast: shown };
}

type Wording = (t: Strings) => string;

/** An element instead of a text, so that the toast changes to the new user's language together with the page. */
const translated = (wording: Wording) => <Translated wording={wording} />;

const Translated = ({ wording }: { readonly wording: Wording }) => wording(useStrings());
