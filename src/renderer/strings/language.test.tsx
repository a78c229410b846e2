import { act, useEffect } from "react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { renderComponent } from "#ui/components/testing.tsx";
import { LanguageProvider, type LanguageValue, type PreferredLanguages, useLanguage } from "#ui/strings/language.tsx";

const drawn = vi.fn<(value: LanguageValue) => void>();
function Probe() {
  const value = useLanguage();
  useEffect(() => drawn(value));
  return null;
}

const current = () => drawn.mock.lastCall![0];
const prefer = (preferred: PreferredLanguages) => act(() => current().applyPreferred(preferred));
const page = () => `${document.documentElement.lang} ${document.documentElement.dir} ${current().t.close}`;

let view: ReturnType<typeof renderComponent>;
beforeEach(() => {
  view = renderComponent(
    <LanguageProvider>
      <Probe />
    </LanguageProvider>,
  );
});
afterEach(() => view.rerender(null));

it("follows the person, then the brand, then the pairing, then the build", () => {
  expect(page()).toBe("fa rtl بستن");
  prefer({ pairing: "en" });
  expect(page()).toBe("en ltr Close");
  prefer({ brand: "ur", pairing: "en" });
  expect(page()).toBe("ur rtl بند کریں");
  prefer({ user: "en", brand: "ur" });
  expect(page()).toBe("en ltr Close");
  prefer({});
  expect(page()).toBe("fa rtl بستن");
});

it("does not render again when nothing changes", () => {
  prefer({ brand: "ur" });
  const before = drawn.mock.calls.length;
  prefer({ brand: "ur" });
  expect(drawn).toHaveBeenCalledTimes(before);
});
