/*
 * Shows two controls side by side: a menu with the current speech language and a button that
 * starts voice input. Both take what they show from the voice object, so they hold no state of
 * their own. A choice in the menu goes to its setLanguage, while the button calls onStart, which
 * the owner passes in. Both are disabled in every phase but "idle", so the language can't change
 * under a recording.
 */
import { Mic } from "lucide-react";
import { HintedButton } from "../../design/icon-button.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { speechLanguages } from "./speech-language.ts";
import type { VoiceInput } from "./voice-input.ts";

/**
 * Shared by both controls, which add only their own width. The popup rule keeps the menu's trigger
 * marked while its menu is open.
 */
const control =
  "flex h-8 items-center justify-center rounded-lg text-muted-foreground hover:bg-accent hover:text-foreground disabled:pointer-events-none disabled:opacity-50 data-popup-open:bg-accent [&_svg]:size-4.5";

interface VoiceControlProps {
  readonly voice: VoiceInput;
  readonly onStart: () => void;
}

/** The composer's toolbar has this: it lets people speak, and choose in which language. */
export function VoiceControl({ voice, onStart }: VoiceControlProps) {
  const { t } = useI18n();
  const { phase, language, setLanguage } = voice;
  // "starting" counts as busy too, though only that phase shows the spinner.
  const isBusy = phase !== "idle";
  // The code is part of the message key: "ko" reads settings.threads.speech_languages.ko. A new
  // language needs a text there.
  const label = t(`settings.threads.speech_languages.${language}`);
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger
          disabled={isBusy}
          aria-label={t("desktop.composer.speech_language_current", { language: label })}
          className={`${control} px-2 text-xs`}
        >
          <span className="max-w-[84px] truncate">{label}</span>
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="end" className="w-auto min-w-44">
          <DropdownMenuRadioGroup value={language} onValueChange={setLanguage}>
            <DropdownMenuLabel>{t("settings.threads.speech_language")}</DropdownMenuLabel>
            {speechLanguages.map((code) => (
              <DropdownMenuRadioItem key={code} value={code}>
                {t(`settings.threads.speech_languages.${code}`)}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
        </DropdownMenuContent>
      </DropdownMenu>
      <HintedButton
        label={t("settings.threads.speech_start")}
        aria-busy={phase === "starting" || undefined}
        disabled={isBusy}
        onClick={onStart}
        className={`${control} w-8`}
      >
        {phase === "starting" ? <Spinner size={16} /> : <Mic />}
      </HintedButton>
    </>
  );
}
