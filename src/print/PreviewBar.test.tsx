import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { PreviewBar } from "#print/PreviewBar.tsx";
import { printStringsFor } from "#shared/printing/print-strings.ts";
import { pressKeys } from "#ui/components/testing.tsx";

test("what is scanned while a preview covers the till is named there, and prints nothing", () => {
  const t = printStringsFor("en");
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  onTestFinished(() => act(() => root.unmount()));
  act(() => root.render(<PreviewBar jobId="job" t={t} configuredPaper={null} sheetIndex={1} sheetCount={1} />));
  const print = container.querySelector("button");
  const press = vi.fn<() => void>();
  print?.addEventListener("click", press);
  print?.focus();
  pressKeys("6260000000019");
  expect(container.textContent).toContain(`${t.previewScanned} 6260000000019`);
  expect(press).not.toHaveBeenCalled();
});
