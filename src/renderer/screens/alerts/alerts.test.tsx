/*
 * Renders the bell, the banner and the alerts screen under one provider, with the host's answers
 * supplied by each test. `open` builds that setup and returns helpers to press buttons and wait
 * for text. The tests concern timing and disagreement: answers that arrive after a switch of
 * person or tab, and lists that contradict an action just taken.
 */
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { appError } from "#shared/errors.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { AlertBanner } from "#ui/features/alerts/AlertBanner.tsx";
import { AlertBell } from "#ui/features/alerts/AlertBell.tsx";
import { anAlert } from "#ui/features/alerts/testing.ts";
import { TillAlertsProvider } from "#ui/features/alerts/TillAlertsProvider.tsx";
import { AlertsScreen } from "#ui/screens/alerts/AlertsScreen.tsx";
import { renderScreen, PERSON, WORDS } from "#ui/screens/testing.tsx";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

const NO_ALERTS = { branch: [], forYou: [], others: [], truncated: false };
/**
 * The id is also the payment number, so a search of the text for "P-1" tells whether that alert
 * shows.
 */
const voided = (id: string) => anAlert({ id, type: "payment_voided", params: { paymentNumber: id } });

/**
 * An answer that the test releases when it chooses. Until `resolve` is called the request stays
 * pending.
 */
function heldAnswer() {
  let release: ((answer: unknown) => void) | undefined;
  const promise = new Promise((resolve) => (release = resolve));
  return { promise, resolve: (answer: unknown) => release?.(answer) };
}

/**
 * The user comes from the session, so changing the session hands the mounted provider another
 * person.
 */
function Shell() {
  return (
    <TillAlertsProvider userId={useSession().user?.id}>
      <AlertBell />
      <AlertBanner />
      <AlertsScreen />
    </TillAlertsProvider>
  );
}

/**
 * The test's answers are spread last and so replace the defaults of the same name.
 */
async function open(answers: HostAnswers) {
  standInForHost({
    "alerts:count": () => ({ unseen: 0, critical: 0 }),
    "alerts:list": () => NO_ALERTS,
    "alerts:seen": () => ({}),
    ...answers,
  });
  const database = await openTillDatabase(new MemoryPort());
  await database.brands.insert(documentFor("brands", { id: "b" }));
  const screen = renderScreen(<Shell />, { database });
  onTestFinished(screen.remove);
  const text = () => screen.container.textContent;
  return {
    ...screen,
    text,
    shows: (wanted: string) => vi.waitFor(() => expect(text()).toContain(wanted)),
    // Clicks the first button whose whole text is the label. If there is none, nothing happens,
    // and it is a later expectation that fails.
    press: (label: string) =>
      act(async () =>
        [...screen.container.querySelectorAll("button")].find((one) => one.textContent === label)?.click(),
      ),
  };
}

test("after a staff switch nothing of the previous person shows, not even an answer that comes late", async () => {
  const late = heldAnswer();
  // 120 unseen exceeds what the badge shows, hence "99+". Of the 3 critical alerts one is named,
  // which leaves "2 more".
  const critical = { unseen: 120, critical: 3, latestCritical: voided("P-1") };
  let firstCount: unknown = critical;
  const { shows, text, press, change } = await open({
    "alerts:count": ({ userId }) => (userId === "u" ? firstCount : { unseen: 0, critical: 0 }),
    "alerts:list": ({ userId }) => (userId === "u" ? { ...NO_ALERTS, forYou: [voided("P-2")] } : NO_ALERTS),
    "alerts:seen": () => heldAnswer().promise,
    "alerts:act": () => ({ ...voided("P-2"), reviewedAt: "2026-03-01T12:00:00.000Z", reviewedById: "u" }),
  });
  await shows("P-2");
  expect(text()).toContain("99+");
  expect(text()).toContain(fill(WORDS.alAndMore, { n: 2 }));
  // From here on, a count requested for the first person stays pending until `late` is resolved.
  firstCount = late.promise;
  await press(WORDS.alMarkReviewed);
  await shows(WORDS.alReviewedByYou);

  change({ session: { user: { ...PERSON, id: "v" } } });
  // Checked without waiting, because the previous person's rows and badge must go in the same
  // update as the session.
  expect(text()).not.toMatch(/P-|99/);
  await shows(WORDS.alEmpty);
  // The first person's count arrives only now, and must not bring back the badge or the banner.
  await act(async () => late.resolve(critical));
  expect(text()).not.toMatch(/P-|99/);
});

test("a reviewed row stays and an archived row goes, whatever the next list says", async () => {
  let branch = [voided("P-1"), voided("P-2"), voided("P-3")];
  const { shows, text, press } = await open({
    "alerts:list": () => ({ ...NO_ALERTS, branch }),
    "alerts:act"({ id, action }) {
      // The review is always refused, so Sara's name can reach the row only through a further
      // action that follows the conflict.
      if (action === "review") throw appError("STATE_CONFLICT", "Reviewed already.");
      // The list now lacks P-1 but still has P-2. So P-1 must stay although the list dropped it,
      // and P-2 must go once archived although the list keeps it.
      branch = [voided("P-2"), voided("P-3")];
      return { ...voided(id), reviewedAt: "2026-03-01T12:00:00.000Z", reviewedByName: "Sara" };
    },
  });
  await shows("P-1");
  await press(WORDS.alMarkReviewed);
  // The order matters: the reviewed P-1 now comes after the two that are still open.
  await vi.waitFor(() => expect(text()).toMatch(/P-2.*P-3.*P-1.*Sara/));
  await press(WORDS.alArchive);
  await vi.waitFor(() => expect(text()).not.toContain("P-2"));
});

test("a history list can be retried, and never shows the other list's answer", async () => {
  const handled = heldAnswer();
  const archived = vi.fn<() => unknown>(() => ({ items: [], truncated: false }));
  // Only the first request fails; the retry gets the empty list.
  archived.mockRejectedValueOnce(appError("RECORD_NOT_FOUND", "No such route."));
  const { shows, text, press } = await open({
    "alerts:history": ({ view }) => (view === "handled" ? handled.promise : archived()),
  });
  await shows(WORDS.alEmpty);
  // Leaves the handled list while its request is still pending, so that its answer comes when the
  // archived one is on screen.
  await press(WORDS.tlAlViewHandled);
  await press(WORDS.tlAlViewArchived);
  await shows(WORDS.tlAlHistoryFailed);
  await press(WORDS.alRetry);
  await shows(WORDS.tlAlHistoryEmptyArchived);
  await act(async () => handled.resolve({ items: [voided("P-1")], truncated: true }));
  expect(text()).not.toContain("P-1");

  // The handled answer has settled by now, so the same alert that was kept out of the other list
  // shows here, with the note on truncation.
  await press(WORDS.tlAlViewHandled);
  await shows("P-1");
  expect(text()).toContain(WORDS.tlAlTruncated);
});
