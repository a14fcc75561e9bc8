/*
 * Draws the composer's row of buttons for attaching, mentioning and sending, and hands every
 * action to its parent through callbacks. It keeps no state besides a reference to the hidden file
 * input. Pressing the mouse on the row or its buttons is kept from moving the focus, so the person
 * can go on writing.
 */
import { ArrowUp, AtSign, Paperclip } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { leavesWhenPressed } from "../../design/focus.ts";
import { forgetPressed } from "../../design/held-keys.ts";
import { HintedButton } from "../../design/icon-button.tsx";
import { useI18n } from "../../i18n/provider.tsx";

interface ComposerToolbarProps {
  /** The person goes on with the text. */
  readonly onWrite: () => void;
  /**
   * May get an empty array, when the input reports a change without files.
   */
  readonly onFiles: (files: readonly File[]) => void;
  /** Where there is somebody to mention. */
  readonly onMention?: (() => void) | undefined;
  readonly isMentioning: boolean;
  readonly canSend: boolean;
  /**
   * Only changes the look. The button is disabled by `canSend` alone, so a click on a dimmed
   * button still reaches `onSend`.
   */
  readonly sendDisabled: boolean;
  readonly onSend: () => void;
  /** What stands beside the send button. */
  readonly children?: ReactNode;
}

const toolButton =
  "flex size-8 items-center justify-center rounded-lg text-muted-foreground hover:bg-accent hover:text-foreground aria-pressed:bg-accent [&_svg]:size-4.5";

export function ComposerToolbar({
  onWrite,
  onFiles,
  onMention,
  isMentioning,
  canSend,
  sendDisabled,
  onSend,
  children,
}: ComposerToolbarProps) {
  const { t } = useI18n();
  const picker = useRef<HTMLInputElement>(null);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: beside its buttons, the box is for writing
    <div
      onMouseDown={(event) => {
        // Presses on the buttons bubble up to here as well. Only those on the bare row count as a
        // wish to write.
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        onWrite();
      }}
      className="flex h-10 items-center gap-0.5 px-2 pb-2"
    >
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          // Copied into an array first, since clearing the value below empties the input's own
          // list.
          onFiles([...(currentTarget.files ?? [])]);
          // Without this, choosing the same file again would change nothing and bring no `change`
          // event.
          currentTarget.value = "";
        }}
      />
      <HintedButton
        label={t("settings.threads.composer_attach")}
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => {
          // Whatever comes of the question for a file.
          onWrite();
          // Has to happen within the click, as browsers open a file dialog only on a person's
          // action.
          picker.current?.click();
          // The Enter that chooses one may come twice.
          addEventListener("focus", forgetPressed, { once: true });
        }}
        className={toolButton}
      >
        <Paperclip />
      </HintedButton>
      {onMention && (
        <HintedButton
          label={t("desktop.composer.mention_button")}
          aria-pressed={isMentioning}
          onMouseDown={(event) => event.preventDefault()}
          onClick={onMention}
          className={toolButton}
        >
          <AtSign />
        </HintedButton>
      )}
      <div className="ml-auto flex items-center gap-0.5">
        {children}
        <button
          {...leavesWhenPressed}
          type="button"
          aria-label={t("settings.threads.send")}
          disabled={!canSend}
          onMouseDown={(event) => event.preventDefault()}
          onClick={onSend}
          className={mergeClassNames(
            "ml-1 flex size-8 items-center justify-center rounded-full transition-colors [&_svg]:size-4.5",
            canSend ? "bg-primary text-primary-foreground" : "bg-muted text-muted-foreground",
            sendDisabled && "cursor-not-allowed opacity-40",
          )}
        >
          <ArrowUp />
        </button>
      </div>
    </div>
  );
}
