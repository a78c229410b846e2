/*
 * Shows a sheet's picture in a stage that can be zoomed by wheel or button and panned by pointer
 * or arrow key. All of these change one `view`, which holds the zoom and the picture's offset in
 * pixels from the stage's top left corner. The image is sized and moved from that view, while the
 * stage itself is measured for fitting and for the lowest zoom. A new focus key fits the view
 * again and discards the user's own zoom and position.
 */
import ZoomIn from "lucide-react/icons/zoom-in";
import ZoomOut from "lucide-react/icons/zoom-out";
import { type KeyboardEvent, type PointerEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import type { Point, Rect } from "#pattern/geometry/point.ts";
import { Button } from "#ui/components/Button.tsx";
import { IconAction } from "#ui/components/IconAction.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { SheetPicture } from "#ui/features/tappe/sheet/sheet-picture.ts";
import { fittedView, lowestZoom, PX_PER_MM, type View, zoomedView } from "#ui/features/tappe/sheet/zoom-view.ts";
import { useMeasuredSize } from "#ui/hooks/useMeasuredSize.ts";
import { useStrings } from "#ui/strings/language.tsx";

const ZOOM_STEP = 1.25;
/**
 * Used as an exponent, so equal turns up and down cancel out. A `deltaY` of 100 gives exp(-0.15),
 * or about 0.86 times the zoom, and -100 gives about 1.16 times.
 */
const ZOOM_PER_WHEEL_PX = 0.0015;
/**
 * The offsets move the picture, so they run against the arrow: ArrowLeft shifts it 48 pixels to
 * the right, which reveals more of its left side.
 */
const PAN_OF_KEY: Readonly<Partial<Record<string, Point>>> = {
  ArrowLeft: { x: 48, y: 0 },
  ArrowRight: { x: -48, y: 0 },
  ArrowUp: { x: 0, y: 48 },
  ArrowDown: { x: 0, y: -48 },
};

interface ZoomStageProps {
  readonly picture: SheetPicture;
  /** Fitted whenever the key changes. Without a rectangle, the whole sheet. */
  readonly focus: { readonly key: string; readonly rect?: Rect | undefined };
  readonly alt: string;
  /** A CSS length. */
  readonly height: string;
}

export function ZoomStage({ picture, focus, alt, height }: ZoomStageProps) {
  const t = useStrings();
  const [stage, measure] = useMeasuredSize();
  const [view, setView] = useState<View>({ zoom: 1, x: 0, y: 0 });
  const wholeSheet = { x: 0, y: 0, w: picture.width, h: picture.height };
  // Keeps the present view when no fitted one can be worked out.
  const fit = () => setView(fittedView(stage, focus.rect ?? wholeSheet) ?? view);

  const [fittedKey, setFittedKey] = useState<string>();
  // Waits for the stage to be measured, as nothing can be fitted into a width of 0. The state is
  // set during render, so React renders again before showing the old view. Storing the key is what
  // ends the repetition. A resize under the same key does not fit again, so the user's view
  // survives it.
  if (stage.width > 0 && fittedKey !== focus.key) {
    setFittedKey(focus.key);
    fit();
  }

  // Takes a function of the current zoom, so that several wheel events before one render build on
  // each other. The pivot is in stage pixels and defaults to the centre, which suits the buttons.
  // The lower limit comes from the whole sheet, even when the focus is a smaller rectangle.
  const zoomTo = (wanted: (zoom: number) => number, pivot = { x: stage.width / 2, y: stage.height / 2 }) =>
    setView((current) => zoomedView(current, wanted(current.zoom), pivot, lowestZoom(stage, wholeSheet)));
  const surface = useWheel((deltaY, pivot) => zoomTo((zoom) => zoom * Math.exp(-deltaY * ZOOM_PER_WHEEL_PX), pivot));
  // Panning supplies only x and y, and the spread keeps the zoom.
  const panning = usePanning(view, (offset) => setView((current) => ({ ...current, ...offset })));
  // Pixels per millimetre on screen, as the picture's width and height are in millimetres.
  const scale = PX_PER_MM * view.zoom;
  return (
    <div className="flex min-w-0 flex-col gap-tight">
      <div className="flex items-center gap-near text-sm">
        <span className="min-w-11 text-muted-foreground">
          <Latin>{Math.round(view.zoom * 100)}%</Latin>
        </span>
        <IconAction
          icon={ZoomOut}
          label={t.tappeZoomOut}
          className="size-control"
          onClick={() => zoomTo((zoom) => zoom / ZOOM_STEP)}
        />
        <IconAction
          icon={ZoomIn}
          label={t.tappeZoomIn}
          className="size-control"
          onClick={() => zoomTo((zoom) => zoom * ZOOM_STEP)}
        />
        <Button variant="ghost" size="sm" onClick={fit}>
          {t.tappeZoomFit}
        </Button>
        <Button variant="ghost" size="sm" onClick={() => zoomTo(() => 1)}>
          {t.tappeZoomActual}
        </Button>
      </div>
      <div ref={measure} style={{ height }}>
        <div
          ref={surface}
          dir="ltr"
          role="group"
          aria-label={t.tappeStageLabel}
          tabIndex={0}
          className="relative size-full cursor-grab touch-none overflow-hidden rounded-card bg-muted ring ring-border select-none active:cursor-grabbing"
          {...panning}
        >
          <img
            src={picture.url}
            alt={alt}
            draggable={false}
            className="pointer-events-none absolute top-0 left-0 max-w-none bg-paper ring ring-border"
            style={{
              width: picture.width * scale,
              height: picture.height * scale,
              translate: `${view.x}px ${view.y}px`,
            }}
          />
        </div>
      </div>
    </div>
  );
}

/** React's own wheel listeners are passive, and could not keep the dialog from scrolling. */
function useWheel(onWheel: (deltaY: number, at: Point) => void) {
  const ref = useRef<HTMLDivElement>(null);
  // Lets the listener reach the latest `onWheel` although the effect runs only on mount. A plain
  // closure would keep the first render's stage size.
  const report = useEffectEvent(onWheel);
  useEffect(() => {
    const element = ref.current;
    if (!element) return undefined;
    const listener = (event: WheelEvent) => {
      event.preventDefault();
      // Turns window coordinates into stage coordinates, the same origin that the view's offset
      // uses.
      const { left, top } = element.getBoundingClientRect();
      report(event.deltaY, { x: event.clientX - left, y: event.clientY - top });
    };
    element.addEventListener("wheel", listener, { passive: false });
    return () => element.removeEventListener("wheel", listener);
  }, []);
  return ref;
}

/**
 * Returns the handlers to spread on the stage. It keeps no offset of its own: it reads the one
 * from the current render and reports the new one through `moveTo`.
 */
function usePanning(offset: Point, moveTo: (offset: Point) => void) {
  /** Where the pointer holds the picture. */
  const grip = useRef<Point & { readonly pointerId: number }>(undefined);
  const release = ({ pointerId }: PointerEvent) => {
    // Another finger being lifted must not end the drag of the pointer that holds the picture.
    if (grip.current?.pointerId === pointerId) grip.current = undefined;
  };
  return {
    onPointerDown({ button, pointerId, clientX, clientY, currentTarget }: PointerEvent) {
      if (button !== 0) return;
      // Keeps the moves coming to the stage after the pointer has left it, so a drag does not
      // break off at the edge.
      currentTarget.setPointerCapture(pointerId);
      // Stores the pointer's position less the offset. Pressing at 300 with an offset of 100 holds
      // 200, so a move to 350 gives an offset of 150, and the picture follows without a jump.
      grip.current = { pointerId, x: clientX - offset.x, y: clientY - offset.y };
    },
    onPointerMove({ pointerId, clientX, clientY }: PointerEvent) {
      if (grip.current?.pointerId === pointerId) moveTo({ x: clientX - grip.current.x, y: clientY - grip.current.y });
    },
    onPointerUp: release,
    onPointerCancel: release,
    onKeyDown(event: KeyboardEvent) {
      const pan = PAN_OF_KEY[event.key];
      if (!pan) return;
      // Only for arrow keys, which would otherwise scroll the surroundings. Other keys, such as
      // Tab, have returned above and keep their effect.
      event.preventDefault();
      moveTo({ x: offset.x + pan.x, y: offset.y + pan.y });
    },
  };
}
