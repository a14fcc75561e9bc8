// The theme as the core keeps it. The page has a copy of that, for the time until the core
// answers, and to go back to what holds when a choice could not be kept.

import { useLayoutEffect } from "react";
import { useCoreCommand } from "../data/hooks.ts";
import { readStored, writeStored } from "../data/stored.ts";
import { type Theme, useTheme } from "../design/theme.tsx";

const THEME_KEY = "orvane.theme";

function isTheme(text: string | null | undefined): text is Theme {
  return text === "light" || text === "dark" || text === "system";
}

export function lastTheme(): Theme {
  const theme = readStored(THEME_KEY);
  return isTheme(theme) ? theme : "system";
}

/** The core's choice holds. */
export function useSavedTheme(saved: string | undefined): void {
  const { setTheme } = useTheme();
  useLayoutEffect(() => {
    if (!isTheme(saved)) return;
    writeStored(THEME_KEY, saved);
    setTheme(saved);
  }, [saved, setTheme]);
}

/** A choice shows at once, and goes when the core could not keep it. */
export function useThemeChoice(): (theme: Theme) => Promise<void> {
  const { setTheme } = useTheme();
  const { execute: save } = useCoreCommand("settings.setAppearance");
  return async (theme) => {
    setTheme(theme);
    if (!(await save({ theme })).ok) setTheme(lastTheme());
  };
}
