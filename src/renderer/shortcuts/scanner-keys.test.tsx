import { act, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { DialogContent, DialogTitle } from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { typeAhead } from "#ui/components/focus/type-ahead.ts";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Input, Textarea } from "#ui/components/Input.tsx";
import { NumberEntryInput } from "#ui/components/NumberEntryInput.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { SCAN_BOX } from "#ui/components/scans.ts";
import { pressKeys, renderComponent, typeInto } from "#ui/components/testing.tsx";
import { useUnusedScans } from "#ui/shortcuts/unused-scans.ts";
import { useScannerKeys } from "#ui/shortcuts/useScannerKeys.ts";

const BARCODE = "6260000000019";
const UPC = "036000291452";
const ORDER_NUMBER = "T3-0046";

/** Each place where the cursor may stand, with what stood there before. */
const PLACES = {
  "the scan box": "shirt",
  "another search": "Sara",
  "a quantity": "5",
  "a size in inches": "12\u00A01/2",
  "a note": "a gift",
  "a long note": "a gift",
  "a password": "",
  "a button": "",
  "a closed list": "",
  nothing: "",
};
type Place = keyof typeof PLACES;

interface PageProps {
  readonly hasScanBox: boolean;
  readonly scan: (code: string) => void;
  readonly enter: (place: string) => void;
}

function Fields({ hasScanBox, scan, enter }: PageProps) {
  const [term, setTerm] = useState(PLACES["the scan box"]);
  const [quantity, setQuantity] = useState(5);
  const [size, setSize] = useState<number | undefined>(12.5);
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        enter("the form");
      }}
    >
      {hasScanBox && (
        <FilterSearch isScanBox placeholder="the scan box" value={term} onChange={setTerm} onSubmit={scan} />
      )}
      <Input type="search" aria-label="another search" defaultValue="Sara" />
      <NumberStepper label="a quantity" min={1} max={1_000_000} value={quantity} onChange={setQuantity} />
      <NumberEntryInput aria-label="a size in inches" measurementStyle="fraction" value={size} onChange={setSize} />
      <Input aria-label="a note" defaultValue="a gift" />
      <Textarea aria-label="a long note" defaultValue="a gift" />
      <Input type="password" aria-label="a password" />
      <button type="button" aria-label="a button" onClick={() => enter("a button")} />
      <FormSelect
        aria-label="a closed list"
        value="15"
        options={["15", "62"].map((value) => ({ value, label: value }))}
        onValueChange={enter}
      />
    </form>
  );
}

function ScannerKeys({ sayUnused = () => {} }: { readonly sayUnused?: (code: string) => void }) {
  useScannerKeys();
  useUnusedScans(sayUnused);
  return null;
}

/** Presses the keys in the place. Returns what was scanned, what the place holds then, and what the Enter did. */
async function pressIn(
  place: Place,
  keys: string,
  where: "page" | "page without a scan box" | "dialog",
  pause = 5,
  stutterAt?: number,
) {
  const scan = vi.fn<PageProps["scan"]>();
  const enter = vi.fn<PageProps["enter"]>();
  const page = { scan, enter, hasScanBox: where !== "page without a scan box" };
  const { rerender } = renderComponent(
    <>
      <ScannerKeys sayUnused={(code) => enter(`${code} is unused`)} />
      <Fields {...page} />
      <Dialog open={where === "dialog"}>
        <DialogContent>
          <DialogTitle>Dialog</DialogTitle>
          <Fields {...page} hasScanBox={false} />
        </DialogContent>
      </Dialog>
    </>,
  );
  const field = [...document.querySelectorAll<HTMLInputElement>(`[aria-label="${place}"]`)].at(-1);
  const settle = () => act(async () => new Promise((resolve) => setTimeout(resolve, 20)));
  // A dialog takes the focus a moment after it opens, and a list mounts its options a moment after it got the focus.
  if (where === "dialog") await settle();
  act(() => field?.focus());
  await settle();
  field?.setSelectionRange?.(field.value.length, field.value.length);
  pressKeys(keys, { pause, stutterAt });
  const seen = [scan.mock.calls.flat(), field?.value ?? "", enter.mock.calls.flat()];
  rerender(null);
  return seen;
}

test.each(Object.keys(PLACES) as Place[])(
  "on a page with a scan box, a code scanned in %s goes there",
  async (place) => {
    for (const code of [BARCODE, UPC, ORDER_NUMBER]) {
      const left = place === "the scan box" ? code : PLACES[place];
      expect(await pressIn(place, code, "page")).toEqual([[code], left, []]);
    }
  },
);

const IS_UNUSED = `${BARCODE} is unused`;

test.each<[Place, string, string]>([
  ["another search", `Sara${BARCODE}`, "the form"],
  ["a quantity", "5", IS_UNUSED],
  ["a size in inches", "12\u00A01/2", IS_UNUSED],
  ["a note", "a gift", IS_UNUSED],
  ["a long note", `a gift${BARCODE}`, IS_UNUSED],
  ["a password", BARCODE, "the form"],
  ["a button", "", IS_UNUSED],
  ["a closed list", "", IS_UNUSED],
])(
  "without a scan box in reach, a code scanned in %s neither changes a number nor presses anything, and is told of if it is lost",
  async (...cell) => {
    const [place, left, done] = cell;
    for (const where of ["page without a scan box", "dialog"] as const) {
      expect(await pressIn(place, BARCODE, where)).toEqual([[], left, [done]]);
    }
  },
);

test("the rest of an order number is no number of its own when the till stutters in the middle of the scan", async () => {
  const text = `shirt${ORDER_NUMBER}`;
  expect(await pressIn("the scan box", ORDER_NUMBER, "page", 5, 1)).toEqual([[text], text, []]);
});

test.each([
  ["a digit", "Digit5", "5", BARCODE],
  ["F10", "F10", "", ORDER_NUMBER],
])("a code that is scanned just after %s was pressed does not enter the form", (key, code, typed, scanned) => {
  const enter = vi.fn<() => void>();
  const { container, rerender } = renderComponent(
    <>
      <ScannerKeys />
      <form onSubmit={enter}>
        <input />
      </form>
    </>,
  );
  onTestFinished(() => rerender(null));
  const field = container.querySelector("input") as HTMLInputElement;
  typeInto(field, typed);
  field.focus();
  const after = new KeyboardEvent("keydown", { key: typed || key, code, bubbles: true });
  pressKeys(scanned, { after, stutterAt: 0 });
  expect([field.value, enter.mock.calls]).toEqual([typed, []]);
});

test.each<[Place, string, string, string[]]>([
  ["another search", BARCODE, `Sara${BARCODE}`, ["the form"]],
  ["a quantity", "12", "512", ["the form"]],
  ["a note", BARCODE, `a gift${BARCODE}`, ["the form"]],
  ["a note", ORDER_NUMBER, `a gift${ORDER_NUMBER}`, ["the form"]],
])("what a person types in %s stays there", async (place, typed, left, done) => {
  expect(await pressIn(place, typed, "page", 150)).toEqual([[], left, done]);
});

test("a phone number typed right after Ctrl+A is no order number", () => {
  const { container, rerender } = renderComponent(
    <>
      <ScannerKeys />
      <input />
    </>,
  );
  onTestFinished(() => rerender(null));
  const field = container.querySelector("input");
  field?.focus();
  // The A and the number would read as the order number A0321-5148290.
  const selectAll = new KeyboardEvent("keydown", { key: "a", code: "KeyA", ctrlKey: true, bubbles: true });
  pressKeys("0321-5148290", { after: selectAll });
  expect(field?.value).toBe("0321-5148290");
});

test("a number that is no barcode is an amount, however fast it comes", async () => {
  expect(await pressIn("a note", "12500000", "page")).toEqual([[], "a gift12500000", ["the form"]]);
});

test.each([
  ["an order number with a Persian layout", ORDER_NUMBER, "ف3-0046", 5, ORDER_NUMBER],
  ["a garment's number with an Urdu layout", "AB1-0046-2", "آب1-0046-2", 5, "AB1-0046-2"],
  ["a barcode with Persian digits", BARCODE, "۶۲۶۰۰۰۰۰۰۰۰۱۹", 5, BARCODE],
  ["a person's text", "AHG-0012", "شال-0012", 150, "شال-0012"],
])("%s reads as meant in the scan box", (_, keys, typed, pause, expected) => {
  const { container, rerender } = renderComponent(
    <>
      <ScannerKeys />
      <Input {...SCAN_BOX} />
    </>,
  );
  onTestFinished(() => rerender(null));
  const box = container.querySelector("input");
  box?.focus();
  pressKeys(keys, { typed, pause });
  expect(box?.value).toBe(expected);
});

test.each(["the scan box", "another field", "a button", "nothing"])(
  "a code that is scanned in %s while an action runs is not used, and is told of",
  async (place) => {
    const sayUnused = vi.fn<(code: string) => void>();
    const enter = vi.fn<() => void>();
    const { container, rerender } = renderComponent(
      <>
        <ScannerKeys sayUnused={sayUnused} />
        <form onSubmit={enter}>
          <Input {...SCAN_BOX} aria-label="the scan box" />
          <Input aria-label="another field" />
          <button type="submit" aria-label="a button" />
        </form>
      </>,
    );
    onTestFinished(() => rerender(null));
    container.querySelector<HTMLElement>(`[aria-label="${place}"]`)?.focus();
    await typeAhead(async () => pressKeys(BARCODE));
    const typed = [...container.querySelectorAll("input")].map(({ value }) => value).join("");
    expect([typed, enter.mock.calls, sayUnused.mock.calls]).toEqual(["", [], [[BARCODE]]]);
  },
);

test("a dialog that takes the focus in the middle of a scan does not take the last digits for a length", () => {
  const { container, rerender } = renderComponent(
    <>
      <ScannerKeys />
      <input type="search" />
      <input inputMode="decimal" defaultValue="1" />
    </>,
  );
  onTestFinished(() => rerender(null));
  const [search, length] = container.querySelectorAll("input") as unknown as [HTMLInputElement, HTMLInputElement];
  search.addEventListener("input", () => search.value.length === 11 && length.focus());
  search.focus();
  pressKeys(BARCODE);
  expect([search.value, length.value]).toEqual(["62600000000", "1"]);
});

test("a barcode scanned into a size of the pattern builder, which has a shadow root, leaves the size alone", () => {
  const { container, rerender } = renderComponent(<ScannerKeys />);
  onTestFinished(() => rerender(null));
  const scope = container.appendChild(document.createElement("div")).attachShadow({ mode: "open" });
  const size = Object.assign(document.createElement("input"), { type: "number", value: "560" });
  const press = vi.fn<() => void>();
  size.addEventListener("keydown", ({ key }) => key === "Enter" && press());
  scope.append(size);
  size.focus();
  pressKeys(BARCODE);
  expect([size.value, press.mock.calls]).toEqual(["560", []]);
});
