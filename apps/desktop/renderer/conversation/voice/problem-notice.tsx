/*
 * Shows what went wrong with speech input in one row, with the ways out that fit the problem. It
 * keeps no state of its own: the problem and what the buttons do come from the parent, which also
 * has to take the row away.
 */
import { CircleAlert, X } from "lucide-react";
import { useCoreCommand } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import { leavesWhenPressed } from "../../design/focus.ts";
import { IconButton } from "../../design/icon-button.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { type SpeechProblem, speechProblemText } from "./problems.ts";

interface VoiceProblemNoticeProps {
  /**
   * Chooses the words, and "permission" also brings the button that opens the microphone settings.
   */
  readonly problem: SpeechProblem;
  /** There is a recording that nobody has written down yet. */
  readonly onTryAgain: (() => void) | undefined;
  readonly onDismiss: () => void;
}

export function VoiceProblemNotice({ problem, onTryAgain, onDismiss }: VoiceProblemNoticeProps) {
  const { t } = useI18n();
  const { execute: openSettings } = useCoreCommand("system.openMicrophoneSettings");
  // The status role is on the words alone, so the labels of the buttons aren't announced with
  // them. Trying again is offered only with a handler; dismissing is always possible.
  return (
    <div className="flex items-start gap-2 border-b py-1.5 pr-2 pl-3 text-muted-foreground text-ui">
      <CircleAlert className="mt-1.5 size-4 shrink-0 text-warning" aria-hidden="true" />
      <span role="status" className="min-w-0 grow py-1">
        {t(speechProblemText(problem))}
      </span>
      {problem === "permission" && (
        <Button size="sm" variant="outline" onClick={() => void openSettings({})}>
          {t("desktop.voice.open_settings")}
        </Button>
      )}
      {onTryAgain && (
        <Button {...leavesWhenPressed} size="sm" variant="outline" onClick={onTryAgain}>
          {t("desktop.voice.try_again")}
        </Button>
      )}
      <IconButton
        {...leavesWhenPressed}
        label={t("settings.threads.speech_cancel")}
        onClick={onDismiss}
      >
        <X />
      </IconButton>
    </div>
  );
}
