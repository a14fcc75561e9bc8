// The one shortcut that can be changed: it works while other applications have the keys.

import { RECORDS_KEYS } from "@orvane/protocol/bridge";
import { classifyGlobalShortcut, type ShortcutProblem } from "@orvane/protocol/shortcuts";
import { ChevronRight, Keyboard } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useState } from "react";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useWish } from "../../data/wish.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { Kbd } from "../../design/kbd.tsx";
import {
  formatChord,
  isComposingEvent,
  keyChordFromEvent,
  platformName,
  shortcutText,
} from "../../design/keys.ts";
import { LabeledControlRow, SettingsBox } from "../../design/settings.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { registerCloseKeyInterceptor } from "../workbench/close-chain.ts";

/**
 * A chord that was turned down. The reason is also the end of a text key, so a new one needs a
 * text named quick_ask_ and that reason.
 */
interface Refusal {
  readonly keys: string;
  readonly why: ShortcutProblem | "taken";
}

/**
 * Holds the recording of a new chord and the switch that turns the shortcut on or off. A click
 * starts recording, each key press then goes from onKeyDown to record, and a refused chord leaves
 * recording on so that another can be tried. The stored chord is not kept here but read from the
 * query, which is why both commands fetch it again.
 */
export function QuickAskShortcutSetting({ onShowAll }: { readonly onShowAll: () => void }) {
  const { t } = useI18n();
  const messageId = useId();
  const { data: state, refetch } = useCoreQuery([], "system.getQuickAskShortcut", {});
  const { execute: toggle } = useCoreCommand("system.setQuickAskShortcut");
  // Some desktops ask the person first, who may say no.
  const [isEnabled, setEnabled] = useWish(state?.enabled ?? false, async (enabled) => {
    // The wish is fulfilled only if the answer carries the state that was asked for; a command can
    // succeed and still report the shortcut as off. The query is fetched again before that is
    // settled, so the stored state is up to date by then.
    const answer = await toggle({ enabled });
    await refetch();
    return answer.ok && answer.data.enabled === enabled;
  });
  // What is wrong with a chord is said beside it.
  const { execute: change } = useCoreCommand("system.setQuickAskShortcut", {
    reasons: { INVALID_SHORTCUT: null, SHORTCUT_TAKEN: null },
  });
  const [isRecording, setIsRecording] = useState(false);
  const [refusal, setRefusal] = useState<Refusal | null>(null);
  // Both go together: a refusal is shown whether or not recording is on, so one left behind would
  // keep the old chord hidden.
  const stop = () => {
    setIsRecording(false);
    setRefusal(null);
  };
  // The close key is caught elsewhere in the window. While recording, it is reported as a reserved
  // chord instead; the effect returns what the registration gives back, so the key closes things
  // again once recording ends.
  useEffect(
    () =>
      isRecording
        ? registerCloseKeyInterceptor(() => setRefusal({ keys: "Mod+W", why: "reserved" }))
        : undefined,
    [isRecording],
  );
  const onKeyDown = (event: KeyboardEvent) => {
    // Key presses that belong to composing a character are left alone, as they are not meant as a
    // chord.
    if (!isRecording || isComposingEvent(event.nativeEvent)) return;
    // Every other key is kept from its usual effect and from handlers further out. This includes
    // Tab, so recording is left with Escape or by moving the focus some other way.
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Escape") {
      stop();
      return;
    }
    // Some key presses do not make a chord; recording then simply waits for the next one.
    const keys = keyChordFromEvent(event.nativeEvent);
    if (keys) void record(keys);
  };
  const record = async (keys: string) => {
    // Checked before the core is asked, so a chord with a known problem changes nothing that is
    // stored.
    const problem = classifyGlobalShortcut(keys, platformName);
    if (problem) {
      setRefusal({ keys, why: problem });
      return;
    }
    const result = await change({ keys });
    // Fetched before recording ends, so the button goes from the recorded chord to what is really
    // stored and not to an outdated one. A failure whose problem is null keeps recording on and is
    // shown as taken.
    await refetch();
    // Nothing is wrong with a chord that could not be stored: the old one holds again.
    if (result.ok || result.problem !== null) stop();
    else setRefusal({ keys, why: "taken" });
  };
  const current = state ? formatChord(state.keys) : "";
  // A refused chord takes the place of the stored one on the button, while the message can name
  // both.
  const shown = refusal ? formatChord(refusal.keys) : current;
  const action = t(`desktop.settings.quick_ask_${isRecording ? "recording" : "change"}`);
  // A refusal comes first. A conflict of the stored chord is told only outside recording, and in
  // other words on macOS than elsewhere.
  let message = "";
  if (refusal) {
    const keys = formatChord(refusal.keys);
    message = t(`desktop.settings.quick_ask_${refusal.why}`, { keys, current });
  } else if (!isRecording && state?.conflict) {
    const why = platformName === "macos" ? "conflict" : "unavailable";
    message = t(`desktop.settings.quick_ask_${why}`, { keys: current });
  }
  // The button follows the stored state and the switch the wished one, so a chord can be recorded
  // only once the shortcut is really on. Losing the focus ends recording, and the message is tied
  // to the button only while there is one.
  return (
    <section>
      <h3 className="flex items-center gap-2 font-semibold">
        <Keyboard className="size-4 text-muted-foreground" /> {t("desktop.settings.shortcuts")}
      </h3>
      <p className="text-muted-foreground text-xs">{t("desktop.settings.theme_hint")}</p>
      <SettingsBox className="mt-3">
        <LabeledControlRow
          label={t("desktop.menu.quick_ask")}
          hint={t("desktop.settings.quick_ask_hint")}
        >
          <button
            type="button"
            disabled={!state?.enabled}
            aria-label={`${shown} ${action}, ${t("desktop.settings.quick_ask_key")}`}
            aria-describedby={message ? messageId : undefined}
            {...{ [RECORDS_KEYS]: isRecording || undefined }}
            onClick={() => setIsRecording(true)}
            onBlur={stop}
            onKeyDown={onKeyDown}
            className={mergeClassNames(
              "flex h-8 items-center gap-2 rounded-lg border border-button-edge px-2.5 text-ui hover:bg-accent/60 disabled:opacity-50",
              isRecording && "border-ring",
              refusal && "border-destructive text-destructive",
            )}
          >
            <Kbd>{shown}</Kbd> {action}
          </button>
          <ToggleSwitch
            aria-label={t("desktop.settings.quick_ask_toggle")}
            checked={isEnabled}
            disabled={!state}
            onCheckedChange={(enabled) => void setEnabled(enabled)}
          />
        </LabeledControlRow>
        {message && (
          <p
            id={messageId}
            role="alert"
            className={mergeClassNames(
              "px-3.5 py-2.5 text-xs",
              refusal ? "text-destructive" : "text-muted-foreground",
            )}
          >
            {message}
          </p>
        )}
        <button
          type="button"
          onClick={onShowAll}
          className="flex h-10 w-full items-center gap-2 rounded-b-xl px-3.5 text-left hover:bg-accent/60"
        >
          <span className="mr-auto">{t("desktop.settings.all_shortcuts")}</span>
          <Kbd>{shortcutText("shortcuts")}</Kbd>
          <ChevronRight className="size-4 text-muted-foreground" />
        </button>
      </SettingsBox>
      {platformName === "macos" && (
        <p className="mt-2 text-muted-foreground text-xs">
          {t("desktop.settings.other_shortcuts_hint")}
        </p>
      )}
    </section>
  );
}
