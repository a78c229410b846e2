/*
 * Checks that a requested focus move waits for a disabled button and gives way to typing. Frames
 * are queued and run by hand, so that a step can be placed exactly between two tries.
 */
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { renderComponent } from "#ui/components/testing.tsx";
import { ADD_GARMENT_ID } from "#ui/features/order-rail/GarmentList.tsx";
import { focusAddGarment, useFocusMoves } from "#ui/screens/new-order/focus.ts";

function Page({ canAdd = false }) {
  useFocusMoves();
  return (
    <>
      <input />
      <button type="button" id={ADD_GARMENT_ID} disabled={!canAdd} />
    </>
  );
}

test.each([
  ["gets the focus once it can be pressed", false],
  ["does not take the focus from somebody who types elsewhere by then", true],
])('"Add garment" %s', (_, isTyping) => {
  const frames: FrameRequestCallback[] = [];
  vi.stubGlobal("requestAnimationFrame", (callback: FrameRequestCallback) => frames.push(callback));
  onTestFinished(() => void vi.unstubAllGlobals());
  const nextFrame = () => frames.shift()?.(0);
  const { container, rerender } = renderComponent(<Page />);
  const [box, button] = [container.querySelector("input"), container.querySelector("button")];

  // The first frame finds the button disabled and queues another. If the input has the focus by
  // the second frame, no third is queued, and the last nextFrame runs nothing.
  act(focusAddGarment);
  nextFrame();
  if (isTyping) box?.focus();
  nextFrame();
  rerender(<Page canAdd />);
  nextFrame();
  expect(document.activeElement).toBe(isTyping ? box : button);
  rerender(null);
});
