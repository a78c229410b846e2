import ChevronLeft from "lucide-react/icons/chevron-left";
import ChevronRight from "lucide-react/icons/chevron-right";
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from "react";
import { Button } from "#ui/components/Button.tsx";

/**
 * Groups of chips on one line. When they don't fit it scrolls sideways, and its end names the chips that are on but out
 * of sight, because they narrow the list.
 */
export function ChipLine({ children }: { readonly children: ReactNode }) {
  const line = useRef<HTMLDivElement>(null);
  const [isMoreLeft, setMoreLeft] = useState(false);
  const [isMoreRight, setMoreRight] = useState(false);
  const [hiddenNames, setHiddenNames] = useState("");

  function look() {
    if (!line.current) return;
    const { left, right } = line.current.getBoundingClientRect();
    const chips = [...line.current.querySelectorAll("button")].map((chip) => ({
      chip,
      box: chip.getBoundingClientRect(),
    }));
    const onLeft = chips.filter(({ box }) => box.left < left);
    const onRight = chips.filter(({ box }) => box.right > right);
    setMoreLeft(onLeft.length > 0);
    setMoreRight(onRight.length > 0);
    const on = [...onLeft, ...onRight].filter(({ chip }) => chip.ariaPressed === "true");
    setHiddenNames(on.map(({ chip }) => chip.textContent).join(" · "));
  }
  // After every render, because any may change a chip. An observer also calls back when it begins.
  useEffect(() => {
    const sizes = new ResizeObserver(look);
    for (const element of [line.current, ...(line.current?.children ?? [])]) if (element) sizes.observe(element);
    return () => sizes.disconnect();
  });
  const scroll = (direction: 1 | -1) =>
    line.current?.scrollBy({ left: direction * line.current.clientWidth * 0.7, behavior: "smooth" });

  return (
    <div className="flex items-center gap-near">
      <div
        ref={line}
        data-slot="chip-line"
        onScroll={look}
        className="flex flex-1 gap-near overflow-x-auto overscroll-x-contain [scrollbar-width:none] *:shrink-0"
      >
        {children}
      </div>
      {(isMoreLeft || isMoreRight) && (
        // For the mouse only: the keyboard brings the chip that it goes to into view.
        <div aria-hidden dir="ltr" className="flex items-center">
          <bdi className="max-w-48 truncate text-xs font-title">{hiddenNames}</bdi>
          <Arrow disabled={!isMoreLeft} onClick={() => scroll(-1)}>
            <ChevronLeft />
          </Arrow>
          <Arrow disabled={!isMoreRight} onClick={() => scroll(1)}>
            <ChevronRight />
          </Arrow>
        </div>
      )}
    </div>
  );
}

/** Leaves the focus in the search box. */
const Arrow = (props: ComponentProps<typeof Button>) => (
  <Button variant="ghost" size="icon-sm" tabIndex={-1} onMouseDown={(event) => event.preventDefault()} {...props} />
);
