import { type ComponentProps, type PointerEvent, useCallback, useEffect, useLayoutEffect, useRef } from "react";
import { cn } from "#ui/components/cn.ts";
import { InputGroupButton } from "#ui/components/InputGroup.tsx";

const HOLD_DELAY_MS = 450;
const REPEAT_INTERVAL_MS = 80;

interface HoldButtonProps extends ComponentProps<typeof InputGroupButton> {
  /** Called on press, and repeatedly while held, until it returns false. */
  readonly onStep: () => boolean;
  /** It looks disabled and Tab skips it, but it keeps the focus of the press that reached the limit. */
  readonly isAtLimit: boolean;
}

export function HoldButton({ onStep, isAtLimit, disabled = false, className, ...props }: HoldButtonProps) {
  const hold = useRef({ delay: 0, repeat: 0, hasRepeated: false });
  const step = () => !isAtLimit && onStep();
  // Each repeat calls the latest handler, because the form has rendered again since the press began.
  const newestStep = useRef(step);
  useLayoutEffect(() => {
    newestStep.current = step;
  });

  const stop = useCallback(() => {
    window.clearTimeout(hold.current.delay);
    window.clearInterval(hold.current.repeat);
  }, []);

  function start(event: PointerEvent) {
    stop();
    hold.current.hasRepeated = false;
    if (event.button !== 0) return;
    hold.current.delay = window.setTimeout(() => {
      hold.current.repeat = window.setInterval(() => {
        hold.current.hasRepeated = true;
        if (!newestStep.current()) stop();
      }, REPEAT_INTERVAL_MS);
    }, HOLD_DELAY_MS);
  }

  function press() {
    stop();
    // The release after a long press is a click too, but not another step.
    if (!hold.current.hasRepeated) step();
    hold.current.hasRepeated = false;
  }

  // A disabled or unmounted button gets no pointer-up event.
  useEffect(() => {
    if (disabled) stop();
    return stop;
  }, [disabled, stop]);

  return (
    <InputGroupButton
      disabled={disabled}
      aria-disabled={isAtLimit}
      tabIndex={isAtLimit ? -1 : undefined}
      className={cn("aria-disabled:cursor-default aria-disabled:bg-transparent aria-disabled:opacity-48", className)}
      onPointerDown={start}
      onPointerUp={stop}
      onPointerLeave={stop}
      onPointerCancel={stop}
      onKeyDown={() => {
        hold.current.hasRepeated = false;
      }}
      onContextMenu={(event) => event.preventDefault()}
      onClick={press}
      {...props}
    />
  );
}
