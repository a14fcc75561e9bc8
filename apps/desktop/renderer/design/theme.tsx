// Light, dark or as the system is. The root element carries the result, so that
// styles and the platform's own controls follow.

import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { useLatest } from "../data/latest.ts";
import { useSame } from "../data/merge.ts";

export type Theme = "light" | "dark" | "system";
type ResolvedTheme = "light" | "dark";

interface ThemeValue {
  readonly theme: Theme;
  readonly resolvedTheme: ResolvedTheme;
  readonly setTheme: (theme: Theme) => void;
}

/**
 * Without a provider above, readers get this: a light look, and a setter that does nothing.
 */
const ThemeContext = createContext<ThemeValue>({
  theme: "system",
  resolvedTheme: "light",
  setTheme: () => undefined,
});

const prefersDark = () => window.matchMedia("(prefers-color-scheme: dark)");

/**
 * Each call of `prefersDark` may give another object, so the query is kept: the listener must be
 * removed from the one it was added to.
 */
function subscribeToSystem(notify: () => void): () => void {
  const query = prefersDark();
  query.addEventListener("change", notify);
  return () => query.removeEventListener("change", notify);
}

function showTheme(theme: ResolvedTheme): void {
  document.documentElement.classList.toggle("dark", theme === "dark");
  document.documentElement.style.colorScheme = theme;
}

interface ThemeProviderProps {
  /** The caller decides if a theme is given. */
  readonly theme?: Theme;
  readonly defaultTheme?: Theme;
  readonly onThemeChange?: (theme: Theme) => void;
  readonly syncDocument?: boolean;
  readonly children: ReactNode;
}

export function ThemeProvider({
  theme: given,
  defaultTheme = "system",
  onThemeChange,
  syncDocument = true,
  children,
}: ThemeProviderProps) {
  // `defaultTheme` counts for the first render; changing it later has no effect.
  const [own, setOwn] = useState(defaultTheme);
  const systemIsDark = useSyncExternalStore(subscribeToSystem, () => prefersDark().matches);
  const theme = given ?? own;
  const resolvedTheme = theme === "system" ? (systemIsDark ? "dark" : "light") : theme;

  // A layout effect runs before the browser paints, so the old colours don't flash. With
  // `syncDocument` off the root stays untouched, and the theme reaches readers through the context
  // alone.
  useLayoutEffect(() => {
    if (syncDocument) showTheme(resolvedTheme);
  }, [resolvedTheme, syncDocument]);

  // With a theme given, the setter merely reports the wish. If `dark` is given and `light` is set,
  // it stays dark until the caller passes the new value.
  const isControlled = given !== undefined;
  const setTheme = useLatest((next: Theme) => {
    if (!isControlled) setOwn(next);
    onThemeChange?.(next);
  });
  const value = useSame({ theme, resolvedTheme, setTheme });
  return <ThemeContext value={value}>{children}</ThemeContext>;
}

export function useTheme(): ThemeValue {
  return useContext(ThemeContext);
}
