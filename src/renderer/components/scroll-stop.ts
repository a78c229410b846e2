const CONTROLS = "a[href], :enabled, [tabindex='0']:not(:disabled)";

/**
 * A `ref` for a scrolling box. While it overflows and holds no control, it is a tab stop, so that the arrow keys can
 * scroll it.
 */
export function scrollStop(box: HTMLElement | null): (() => void) | undefined {
  if (!box) return undefined;
  const ownTabIndex = box.getAttribute("tabindex");
  const sizes = new ResizeObserver(() => {
    const overflows = box.scrollHeight > box.clientHeight || box.scrollWidth > box.clientWidth;
    const tabIndex = overflows && !box.querySelector(CONTROLS) ? "0" : ownTabIndex;
    if (tabIndex === null) box.removeAttribute("tabindex");
    else box.setAttribute("tabindex", tabIndex);
  });
  const observeSizes = () => {
    sizes.disconnect();
    for (const element of [box, ...box.children]) sizes.observe(element);
  };
  const children = new MutationObserver(observeSizes);
  children.observe(box, { childList: true });
  observeSizes();
  return () => {
    sizes.disconnect();
    children.disconnect();
  };
}
