import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useState } from "react";

type Theme = "light" | "dark";

interface ThemeContextValue {
  readonly theme: Theme;
  readonly setTheme: (theme: Theme) => void;
}

const ThemeContext = createContext<ThemeContextValue | null>(null);

const THEME_KEY = "korvanest.theme";

export function ThemeProvider({
  children,
  defaultTheme = "light",
}: {
  readonly children: ReactNode;
  readonly defaultTheme?: Theme;
}) {
  const [theme, setCurrent] = useState(() => readStoredTheme() ?? defaultTheme);

  // Before the first paint, so that a dark till never flashes white.
  useLayoutEffect(() => {
    const root = document.documentElement;
    root.classList.remove("light", "dark");
    root.classList.add(theme);
    root.style.colorScheme = theme;
  }, [theme]);

  const value = useMemo(
    () => ({
      theme,
      setTheme(next: Theme) {
        storeTheme(next);
        setCurrent(next);
      },
    }),
    [theme],
  );
  return <ThemeContext value={value}>{children}</ThemeContext>;
}

export function useTheme(): ThemeContextValue {
  const value = useContext(ThemeContext);
  if (!value) throw new Error("useTheme must be used within a <ThemeProvider>.");
  return value;
}

/** `undefined` when no known theme is stored. */
function readStoredTheme(): Theme | undefined {
  try {
    const stored = localStorage.getItem(THEME_KEY);
    return stored === "light" || stored === "dark" ? stored : undefined;
  } catch {
    return undefined; // Storage can be disabled; the till works without it.
  }
}

function storeTheme(theme: Theme): void {
  try {
    localStorage.setItem(THEME_KEY, theme);
  } catch {
    // The choice then lasts until the window closes.
  }
}
