// Where the user writes. It shows the draft of its conversation, and has no text of its own.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { validMentionRanges } from "@orvane/protocol/mention-ranges";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import {
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { useLatest } from "../../data/latest.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { isCovered } from "../../design/focus.ts";
import { isComposingEvent, isComposingText } from "../../design/keys.ts";
import { useI18n } from "../../i18n/provider.tsx";
import type { QuoteRequest } from "../timeline/message-actions.ts";
import { VoiceProblemNotice } from "../voice/problem-notice.tsx";
import { RecordingLayer } from "../voice/recording-bar.tsx";
import { useRecordingKeys } from "../voice/recording-keys.ts";
import { VoiceControl } from "../voice/voice-control.tsx";
import { useVoiceInput } from "../voice/voice-input.ts";
import { takeTypedEarly } from "./box-ahead.tsx";
import { QuoteStrip, ReplyHeader, useContextWords } from "./context-bar.tsx";
import { DropHint } from "./drop-hint.tsx";
import { useFileDropZone } from "./drop-zone.ts";
import { composerBox } from "./frame.tsx";
import { isReadFromRight, mentionEdgeForArrow, remapMentionRanges } from "./mention-edits.ts";
import { MentionMenu, mentionOptionId } from "./mention-menu.tsx";
import { type ComposerSurface, isGroupLikeKind, type MentionMember } from "./mention-query.ts";
import { useMentioning } from "./mentioning.ts";
import { useMessageDraft } from "./message-draft.ts";
import { usePasting } from "./pasting.ts";
import { useSending } from "./sending.ts";
import { StagedAttachmentTray } from "./staged-tray.tsx";
import { type StageFiles, useStaging } from "./staging.ts";
import { ComposerTextArea } from "./text-area.tsx";
import { ComposerToolbar } from "./toolbar.tsx";

/**
 * A pending reply or quote is a request to be taken once: the composer puts it into the draft and
 * then calls the matching onConsume. The two refs go the other way: the composer fills them, so
 * that its surroundings can add files or set the text.
 */
export interface MessageComposerProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly surface: ComposerSurface;
  readonly members?: readonly MentionMember[];
  readonly pendingReply?: ReplyTarget | null;
  readonly onConsumePendingReply?: () => void;
  readonly pendingQuote?: QuoteRequest | null;
  readonly onConsumePendingQuote?: () => void;
  readonly onJumpToMessage?: (messageId: string) => void;
  readonly onOpenFile: (file: AttachmentOpenRequest) => void;
  readonly stageFilesRef?: RefObject<StageFiles | null>;
  readonly setTextRef?: RefObject<((text: string) => void) | null>;
  readonly threadRootId?: string;
  readonly agentName?: string | undefined;
  readonly peerName?: string | undefined;
  readonly canMentionAll?: boolean;
  readonly sendDisabled?: boolean;
  readonly autoFocus?: boolean;
}

/**
 * One list for all renders. An empty array written as the default would be a new one each time,
 * and look like a change to whatever compares it.
 */
const noMembers: readonly MentionMember[] = [];

function usePlaceholder({ surface, agentName, peerName = "" }: MessageComposerProps): string {
  const { t } = useI18n();
  if (surface === "session" && agentName)
    return t("settings.threads.composer_placeholder", { agent: agentName });
  if (surface === "thread") return t("settings.chat.group_reply_in_thread");
  if (surface === "group") return t("settings.chat.group_composer_placeholder");
  return t("settings.threads.composer_placeholder_person", { name: peerName });
}

/**
 * Lends a value to the owner of the ref for as long as the composer is there. The cleanup empties
 * the slot, so the owner has to expect null. A value with a new identity empties and refills it.
 */
function useSlot<T>(slot: RefObject<T | null> | undefined, value: T): void {
  useEffect(() => {
    if (!slot) return undefined;
    slot.current = value;
    return () => {
      slot.current = null;
    };
  }, [slot, value]);
}

export function MessageComposer(props: MessageComposerProps) {
  const {
    workspaceId,
    convStreamId,
    surface,
    members = noMembers,
    canMentionAll = false,
    sendDisabled = false,
    onJumpToMessage,
  } = props;
  const workbench = useWorkbenchActions();
  const isGroupLike = isGroupLikeKind(surface);
  const placeholder = usePlaceholder(props);
  const frame = useRef<HTMLDivElement>(null);
  const menuId = useId();

  // Two states decide on the name menu. Typing sets offersMentions and a move of the caret clears
  // it, while leaving the field merely hides the menu, so it can come back with the focus.
  const [isLeft, setLeft] = useState(false);
  const [offersMentions, setOffersMentions] = useState(false);
  const place = { workspaceId, convStreamId };
  const draft = useMessageDraft({
    place,
    takesReplies: isGroupLike,
    onCaretMove: () => setOffersMentions(false),
  });
  const { words, quotes, replyTo } = draft;
  const { area, text, ranges } = words;
  const contextWords = useContextWords(isGroupLike ? replyTo : null, quotes);
  const staging = useStaging(place);
  const { files } = staging;

  const mentioning = useMentioning({
    surface,
    members,
    canMentionAll,
    draft: words,
    isOffered: !isLeft && offersMentions,
    setIsOffered: setOffersMentions,
  });
  const isMentioning = mentioning.candidates.length > 0;
  // Blanks count as begun, too. Whether there is enough to be sent is for canSend to say.
  const isBegun = text !== "" || quotes.length > 0 || replyTo !== null || files.length > 0;

  const [voiceUsed, setVoiceUsed] = useState(false);
  const voice = useVoiceInput({
    workspaceId,
    convStreamId,
    // The spoken text replaces the whole text. Ranges that come with it are checked against it;
    // without them, the mentions already in the draft are carried over from the old text to the
    // new. The old text is read by latest(), since this may be called long after the render that
    // made it.
    onDraft({ text: spoken, entities = [] }) {
      // Stays set through later edits by hand, until the message has been sent.
      setVoiceUsed(true);
      const before = words.latest();
      words.replace(
        spoken,
        entities.length > 0
          ? validMentionRanges(spoken, entities)
          : remapMentionRanges(before.text, spoken, before.ranges, spoken.length),
      );
    },
  });
  const { recorder, isRecording } = voice;
  useRecordingKeys(recorder, frame, area, isRecording);
  // The flush is begun before the recording and is not waited for, so the recorder starts in the
  // same click.
  const speak = () => {
    // The core adds what is said to the draft that it has.
    void draft.flush();
    void recorder.start();
  };
  const sendSpeechAgain = () => {
    void draft.flush();
    recorder.tryAgain();
  };

  // Any phase of the voice input but idle holds the message back, so it can't leave while spoken
  // words are still to come.
  const isHeld = sendDisabled || voice.phase !== "idle";
  const { canSend, send, sendAhead } = useSending({
    place,
    threadRootId: props.threadRootId,
    draft,
    staging,
    hasVoiceInput: voiceUsed,
    isHeld,
    onSent() {
      setVoiceUsed(false);
      recorder.dismissProblem();
    },
  });

  // The order matters. A key that belongs to a composition is left alone, and the open name menu
  // comes next, so Enter there chooses a name. Arrows and the Enter that sends get what remains.
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (isComposingEvent(event.nativeEvent)) return;
    if (mentioning.takesKey(event)) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    const { key, shiftKey, altKey, metaKey, ctrlKey } = event;
    const isModified = altKey || metaKey || ctrlKey;
    if ((key === "ArrowLeft" || key === "ArrowRight") && !isModified && !shiftKey) {
      const { selectionStart, selectionEnd } = event.currentTarget;
      // Left means back only where the text is read from the left. There ArrowLeft gives true !==
      // false, so back; in text read from the right it gives true !== true, so forward, and
      // ArrowRight goes back.
      const isBackward = (key === "ArrowLeft") !== isReadFromRight(text, selectionEnd);
      const edge =
        selectionStart === selectionEnd
          ? mentionEdgeForArrow(text, ranges, selectionEnd, isBackward ? "left" : "right")
          : null;
      // No mention lies in the way, or a range is selected: the browser moves the caret itself.
      if (edge === null) return;
      event.preventDefault();
      event.currentTarget.setSelectionRange(edge, edge);
      // The caret was moved by hand, so the draft is told at once and doesn't have to wait for the
      // selection event.
      words.setCaret(edge);
      setOffersMentions(false);
    } else if (key === "Enter" && !shiftKey) {
      // Prevented for a held key, too; otherwise its repeats would fill the box with empty lines.
      event.preventDefault();
      // A press that has just chosen a name goes on while it is held.
      if (!event.repeat) send();
    }
  };
  /** The messages come before the first control of the box, be it a file, a quote or the text. */
  const onBoxKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const { key, shiftKey, altKey, metaKey, ctrlKey, target, currentTarget } = event;
    if (key !== "Tab" || !shiftKey || altKey || metaKey || ctrlKey) return;
    if (isComposingEvent(event.nativeEvent)) return;
    // Looked for within the nearest section or aside, so that a composer finds the list of its own
    // pane when several are open.
    const list = currentTarget
      .closest("section, aside")
      ?.querySelector<HTMLElement>("[data-message-list]");
    // From any other control, Shift and Tab keep their usual way. The selector gives the first
    // match in page order: a button of the box if one is enabled before the text, else the text
    // area.
    if (!list || target !== currentTarget.querySelector("button:enabled, textarea")) return;
    event.preventDefault();
    list.focus();
  };
  const onPaste = usePasting(files, staging.stageFiles, draft.takeBack);
  const { isDragOver, dropZoneProps } = useFileDropZone({
    disabled: isRecording,
    stopPropagation: true,
    onDropFiles: staging.stageFiles,
  });

  const stageFiles = useLatest(staging.stageFiles);
  // Goes through edit over the full length. The length is read when the call comes, as the text of
  // the last render may be older.
  const setTextFromPane = useLatest((next: string) =>
    words.edit(0, words.latest().text.length, next),
  );
  useSlot(props.stageFilesRef, stageFiles);
  useSlot(props.setTextRef, setTextFromPane);

  const { pendingReply, onConsumePendingReply, pendingQuote, onConsumePendingQuote } = props;
  // Consumed right after it is taken, so that the owner can clear it. The effect below runs on a
  // change of the request, and skips the cleared one.
  const takeReply = useLatest((reply: ReplyTarget) => {
    draft.answer(reply);
    onConsumePendingReply?.();
  });
  const takeQuote = useLatest((request: QuoteRequest) => {
    draft.quote(request);
    onConsumePendingQuote?.();
  });
  useEffect(() => {
    if (pendingReply) takeReply(pendingReply);
  }, [pendingReply, takeReply]);
  useEffect(() => {
    if (pendingQuote) takeQuote(pendingQuote);
  }, [pendingQuote, takeQuote]);
  // Chosen once more, the conversation that is open is there to be written in, too.
  const arrivals = useSyncExternalStore(workbench.subscribe, workbench.getArrivals);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each arrival may have been here
  useLayoutEffect(() => {
    // Left before takeTyped is called, so what waits in the workbench isn't taken in the middle of
    // a word.
    if (isComposingText()) return;
    const { sent, typed, files: pasted } = workbench.takeTyped(convStreamId);
    // Messages already entered go first, in their order and each with its own files. The files
    // staged after them belong to the text that is still being written: with "Hi" entered and
    // "there" typed, "Hi" is sent and "there" stays in the box.
    for (const message of sent) sendAhead(message.text, staging.stageFiles(message.files));
    staging.stageFiles(pasted);
    if (isCovered()) {
      // To write as the person does would take the focus from what lies over it.
      if (typed) words.commit(text + typed, ranges);
      return;
    }
    if (!workbench.takeJustSelected(convStreamId)) return;
    // Read before the focus is given, because afterwards the early keys are gone.
    const ahead = takeTypedEarly() + typed;
    area.current?.focus();
    // Put in at the end of the draft: "Dear " with "Ben" typed ahead becomes "Dear Ben".
    if (ahead) words.edit(text.length, text.length, ahead);
  }, [workbench, convStreamId, area, arrivals]);
  // It comes second: what was typed early is forgotten once a field has the focus.
  useLayoutEffect(() => {
    if (props.autoFocus && !isCovered()) area.current?.focus();
  }, [props.autoFocus, area]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys come up to it from its controls
    <div
      ref={frame}
      data-composer-surface={surface === "thread" ? "thread" : "main"}
      {...dropZoneProps}
      onKeyDown={onBoxKeyDown}
      className={mergeClassNames(
        composerBox,
        isDragOver && "border-primary",
        isRecording && "h-13 overflow-clip rounded-[26px]",
      )}
    >
      {!isRecording && isMentioning && (
        <MentionMenu
          menuId={menuId}
          candidates={mentioning.candidates}
          activeIndex={mentioning.activeIndex}
          onSelect={mentioning.insert}
        />
      )}
      <div
        inert={isRecording}
        className={mergeClassNames(
          "flex flex-col transition-opacity duration-150",
          isRecording && "opacity-0",
        )}
      >
        {isGroupLike && replyTo && (
          <ReplyHeader
            replyTo={replyTo}
            onCancel={draft.dropReply}
            onJumpToMessage={onJumpToMessage}
          />
        )}
        {voice.problem && (
          <VoiceProblemNotice
            problem={voice.problem}
            onTryAgain={voice.canTryAgain ? sendSpeechAgain : undefined}
            onDismiss={() => recorder.dismissProblem()}
          />
        )}
        <StagedAttachmentTray
          files={files}
          onRetry={staging.retry}
          onRemove={staging.remove}
          onOpen={props.onOpenFile}
        />
        {quotes.length > 0 && (
          <div className="pt-2">
            <QuoteStrip
              quotes={quotes}
              onRemove={draft.dropQuote}
              onJumpToMessage={onJumpToMessage}
            />
          </div>
        )}
        <div className="flex flex-col short:flex-row short:items-end">
          <ComposerTextArea
            areaRef={area}
            data-composer={convStreamId}
            data-begun={isBegun ? "" : undefined}
            text={text}
            ranges={ranges}
            composition={words.composition}
            placeholder={placeholder}
            aria-label={placeholder}
            aria-description={contextWords}
            aria-autocomplete={isGroupLike ? "list" : undefined}
            aria-controls={isMentioning ? menuId : undefined}
            aria-activedescendant={
              isMentioning ? mentionOptionId(menuId, mentioning.activeIndex) : undefined
            }
            {...words.handlers}
            onChange={(event) => {
              // The draft takes the change first. Should it report a caret move while doing so,
              // that would clear offersMentions, and the line below has the last word.
              words.handlers.onChange(event);
              setOffersMentions(true);
            }}
            onKeyDown={onKeyDown}
            onPaste={onPaste}
            onFocus={() => setLeft(false)}
            onBlur={() => {
              // Leaving hides the name menu here and tells the draft, which may then take in what
              // it held back while somebody was writing.
              setLeft(true);
              draft.leave();
            }}
          />
          <ComposerToolbar
            onWrite={() => area.current?.focus()}
            onFiles={staging.stageFiles}
            onMention={isGroupLike ? mentioning.press : undefined}
            isMentioning={isMentioning}
            canSend={canSend({ text, quotes })}
            sendDisabled={sendDisabled}
            onSend={send}
          >
            {voice.isAvailable && <VoiceControl voice={voice} onStart={speak} />}
          </ComposerToolbar>
        </div>
      </div>
      {isRecording && <RecordingLayer voice={voice} />}
      {isDragOver && <DropHint />}
    </div>
  );
}
