import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { contextOf, openClock, personWith } from "#ui/db/attendance/testing.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { ClockNudge } from "#ui/features/attendance/ClockNudge.tsx";
import { useLeaveForm } from "#ui/features/attendance/useLeaveForm.ts";
import { PERSON, renderScreen } from "#ui/screens/testing.tsx";

test("Not now hides the reminder from that person, until the branch's next day", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  const { database, addPeople } = await openClock("2026-03-10 23:59");
  const colleague = personWith({ id: "Sara" });
  await addPeople(PERSON, colleague);
  const { container, change, remove } = renderScreen(<ClockNudge>Tiles</ClockNudge>, { database });
  onTestFinished(remove);
  const isShown = () => container.querySelector("[role=status]:not(.invisible)") !== null;

  // What stands under the reminder never appears before it.
  await vi.waitUntil(() => container.textContent.includes("Tiles"));
  expect(isShown()).toBe(true);
  act(() => container.querySelector("button")?.click());
  expect(isShown()).toBe(false);
  // It leaves its room, so that the tiles keep still under the hand.
  expect(container.querySelector("[role=status]")).not.toBeNull();
  change({ session: { user: colleague } });
  await vi.waitUntil(isShown);
  change({ session: { user: PERSON } });
  expect(isShown()).toBe(false);
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  await vi.waitUntil(isShown);
});

test("the leave form drops choices that no longer apply", async () => {
  const { database, addPeople } = await openClock("2026-03-10 12:00");
  await addPeople({ id: "Ali" });
  for (const pay of ["paid", "ask"] as const) {
    await database.leave_types.insert(documentFor("leave_types", { id: pay, brandId: "b", pay, active: true }));
  }
  const onDone = vi.fn<() => void>();
  let form!: ReturnType<typeof useLeaveForm>;
  function Form() {
    form = useLeaveForm("Ali", contextOf("Mina", "store_manager"), "2026-03-10", onDone);
    return null;
  }
  onTestFinished(renderScreen(<Form />, { database }).remove);
  await vi.waitUntil(() => form.types);

  act(() => form.setTypeId("paid"));
  act(() => form.setPaid(false));
  act(() => form.setTypeId("ask"));
  expect(form).toMatchObject({ paid: undefined, canSubmit: false });
  act(() => form.setPaid(true));

  act(() => form.setTo("2026-03-05"));
  expect(form).toMatchObject({ endsBeforeStart: true, canSubmit: false });
  act(() => form.setFrom("2026-03-08"));
  expect(form.to).toBeUndefined();

  act(() => form.setPortion("half"));
  act(() => form.setTo("2026-03-09"));
  await act(() => form.submit());
  expect(onDone).toHaveBeenCalledOnce();
  expect(await database.leave_marks.find().exec()).toMatchObject([{ to: "2026-03-09", portion: "whole", paid: true }]);
});
