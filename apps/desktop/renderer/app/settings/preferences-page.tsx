/*
 * Shows the language and the theme as two rows of controls in one settings section. The theme
 * comes from the caller and goes back through onTheme, so no copy of it is held here. The language
 * is read by a core query that language events keep current, and a choice goes out through
 * setLocale.
 */
import type { LanguageState } from "@orvane/protocol/core-protocol";
import { Monitor, Moon, SlidersHorizontal, Sun } from "lucide-react";
import { useCoreQuery } from "../../data/hooks.ts";
import type { EventReducer } from "../../data/live-query.ts";
import { SelectField } from "../../design/select.tsx";
import { LabeledControlRow, SettingsBox, SettingsSection } from "../../design/settings.tsx";
import type { Theme } from "../../design/theme.tsx";
import { ToggleGroup, ToggleGroupItem } from "../../design/toggle-group.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";

const themes: readonly (readonly [theme: Theme, icon: typeof Sun])[] = [
  ["light", Sun],
  ["dark", Moon],
  ["system", Monitor],
];

/**
 * The state held so far is not needed: a language event hands on its payload as the patch, and
 * other events are ignored.
 */
const followLanguage: EventReducer<LanguageState> = (_, { kind, payload }) =>
  kind === "language_changed" ? { kind: "patch", data: payload } : { kind: "ignore" };

interface PreferencesSettingsProps {
  readonly theme: Theme;
  readonly onTheme: (theme: Theme) => void;
}

export function PreferencesSettings({ theme, onTheme }: PreferencesSettingsProps) {
  const { t, locale, setLocale, offeredLocales } = useI18n();
  const { data: language } = useCoreQuery(
    ["settings"],
    "settings.getLanguage",
    {},
    { applyEvent: followLanguage },
  );
  const text = useNamespacedT("settings.account.preferences");
  const languages = [
    { value: "system", label: t("desktop.settings.language_system") },
    ...offeredLocales.map(({ code, nativeLabel }) => ({ value: code, label: nativeLabel })),
  ];
  // The restart note waits for the query. Launched in "en" and set to "de", the two differ and the
  // note shows; set back to "en", it goes away again.
  const isLater = language !== undefined && language.locale !== language.launch_locale;
  // Until the language has loaded, the field falls back to the locale in use. The toggle group
  // speaks in arrays: its value is a list of one, and an empty list, as when the pressed item is
  // pressed again, changes nothing, so a theme stays chosen.
  return (
    <SettingsSection
      icon={SlidersHorizontal}
      title={text("title")}
      description={text("description")}
    >
      <SettingsBox>
        <LabeledControlRow
          label={text("language")}
          hint={text("language_hint")}
          note={isLater ? t("desktop.settings.language_restart_hint") : undefined}
        >
          <SelectField
            className="w-44"
            aria-label={text("language")}
            value={language?.preference ?? locale}
            onValueChange={(next) => setLocale(next as Parameters<typeof setLocale>[0])}
            options={languages}
          />
        </LabeledControlRow>
        <LabeledControlRow label={text("theme")} hint={t("desktop.settings.theme_hint")}>
          <ToggleGroup
            variant="outline"
            aria-label={text("theme")}
            value={[theme]}
            onValueChange={([next]) => next && onTheme(next as Theme)}
          >
            {themes.map(([value, Icon]) => (
              <ToggleGroupItem key={value} value={value}>
                <Icon /> {text(`theme_${value}`)}
              </ToggleGroupItem>
            ))}
          </ToggleGroup>
        </LabeledControlRow>
      </SettingsBox>
    </SettingsSection>
  );
}
