import { expect, it, vi } from "vitest";
import { BuilderHost, type BuilderHostProps } from "#ui/builder/BuilderHost.tsx";
import { fallbackTiles } from "#ui/builder/library/fallback-tiles.ts";
import type { BuilderHandle } from "#ui/builder/mount.ts";
import { freshState } from "#ui/builder/store/state.ts";
import { renderComponent } from "#ui/components/testing.tsx";

// This DOM cannot draw. The canvas and the panels are tested in a browser.
vi.mock("#ui/builder/parts.ts", () => ({
  createParts: () => ({ render() {}, isResizing: () => false, startStyles() {}, async start() {} }),
}));

it("follows its library, language, theme and callbacks, but mounts once and keeps its first state", async () => {
  const handles: (BuilderHandle | null)[] = [];
  const props: BuilderHostProps = {
    initialState: freshState(),
    library: { tiles: [] },
    lang: "en",
    theme: "light",
    onReady: (handle) => handles.push(handle),
  };
  const { container, rerender } = renderComponent(<BuilderHost {...props} />);
  const handle = handles[0]!;
  const scope = container.firstElementChild!.shadowRoot!;
  const setLibrary = vi.spyOn(handle, "setLibrary");
  const onChange = vi.fn<() => void>();
  const library = { tiles: fallbackTiles() };
  const changed = {
    library,
    onChange,
    lang: "fa",
    theme: "dark",
    initialState: { ...freshState(), unit: "in" },
  } as const;

  rerender(<BuilderHost {...props} {...changed} />);
  rerender(<BuilderHost {...props} {...changed} />);
  await vi.waitFor(() => expect(handle.store.baseTiles).toBe(library.tiles));
  handle.store.setParam("margin", 20);
  expect([setLibrary.mock.calls.length, onChange.mock.calls.length, handle.getState().unit]).toEqual([1, 1, "mm"]);
  expect(scope.querySelector(".tp[dir=rtl][data-theme=dark]")).not.toBeNull();

  rerender(null);
  expect([handles, scope.childNodes.length]).toEqual([[handle, null], 0]);
});
