// Undo for all text fields. The browser's own ends a run of typing whenever anything leaves the
// page, be it a line of the list that is searched, and from there on takes back letter by letter.

import { TAKEN_BY_INPUT_METHOD } from "@orvane/protocol/input-method";
import {
  type DraftEntry,
  type DraftHistory,
  findDraftHistory,
  newDraftHistory,
  pushDraftHistory,
  replaceDraftEntry,
} from "./draft-history.ts";
import { moveFocusQuietly } from "./focus.ts";
import { isComposingText, matchesKeyCombo, platformName } from "./keys.ts";

type TextField = HTMLInputElement | HTMLTextAreaElement;
type Run = "typing" | "deleting";

interface Typing {
  readonly history: DraftHistory;
  /** What the next letter may go on with. */
  readonly run: Run | undefined;
  /** Whether the next change comes from the person's keys, and not from the page. */
  readonly isByKeys: boolean;
}

const typings = new WeakMap<TextField, Typing>();
const keepers = new WeakMap<TextField, () => () => void>();

/**
 * Some texts hold more than letters. `keep` remembers that at each change, and answers how to
 * bring it back, just before the field tells of its text.
 */
export function keepWithText(field: TextField, keep: () => () => void): void {
  keepers.set(field, keep);
}

/** Writes as if the person had done so, who can undo it. What is selected, or in `span`, gives way. */
export function writeInto(
  field: TextField,
  text: string,
  span?: readonly [start: number, end: number],
): boolean {
  field.focus({ preventScroll: true });
  look(field, false);
  if (span) field.setSelectionRange(...span);
  return text ? document.execCommand("insertText", false, text) : document.execCommand("delete");
}

const runs: Readonly<Record<string, Run>> = {
  insertText: "typing",
  insertCompositionText: "typing",
  insertLineBreak: "typing",
  deleteContentBackward: "deleting",
  deleteContentForward: "deleting",
  deleteWordBackward: "deleting",
  deleteWordForward: "deleting",
  deleteSoftLineBackward: "deleting",
  deleteSoftLineForward: "deleting",
};

const steps: Readonly<Record<string, boolean>> = { historyUndo: true, historyRedo: false };

const isTextField = (target: EventTarget | null): target is TextField =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && target.selectionStart !== null);

function entryOf(field: TextField): DraftEntry {
  const { value: text, selectionStart, selectionEnd } = field;
  const selection = [selectionStart ?? text.length, selectionEnd ?? text.length] as const;
  return { text, selection, restore: keepers.get(field)?.() };
}

/** To be called before each change. */
function look(field: TextField, isByKeys: boolean): Typing {
  const known = typings.get(field);
  const latest = known?.history.entries[known.history.at];
  const entry = entryOf(field);
  const [start, end] = entry.selection;
  const isGoingOn = start === end && latest?.selection.every((position) => position === start);
  // Nobody undoes what the page has done, such as emptying a field whose text was sent.
  const history =
    known && latest?.text === entry.text
      ? replaceDraftEntry(known.history, entry)
      : newDraftHistory(entry);
  const typing = { history, run: isGoingOn ? known?.run : undefined, isByKeys };
  typings.set(field, typing);
  return typing;
}

function onBeforeInput(event: InputEvent): void {
  const { target, inputType, isComposing } = event;
  if (!isTextField(target)) return;
  const isUndo = steps[inputType];
  if (isUndo !== undefined) {
    event.preventDefault();
    // What stood before the word would go, and the word come back with its last key.
    if (!isComposingText()) step(target, isUndo);
  } else if (!isComposing) look(target, true);
}

function onCompositionStart({ target }: Event): void {
  if (isTextField(target)) look(target, true);
}

function onInput({ target, inputType, isComposing }: Event & Partial<InputEvent>): void {
  const typing = isTextField(target) ? typings.get(target) : undefined;
  if (!isTextField(target) || !typing || steps[inputType ?? ""] !== undefined) return;
  const { history, isByKeys } = typing;
  const run = isByKeys ? runs[inputType ?? ""] : undefined;
  const goesOn = run !== undefined && (typing.run === "deleting" || typing.run === run);
  const entry = entryOf(target);
  typings.set(target, {
    history: goesOn ? replaceDraftEntry(history, entry) : pushDraftHistory(history, entry),
    run,
    isByKeys: isByKeys && isComposing === true,
  });
}

function onKeyDown(event: KeyboardEvent): void {
  const isUndo = matchesKeyCombo(event, "Mod+Z");
  const isRedo =
    matchesKeyCombo(event, "Mod+Shift+Z") ||
    (platformName !== "macos" && matchesKeyCombo(event, "Mod+Y"));
  const isTaken = event.defaultPrevented || event.keyCode === TAKEN_BY_INPUT_METHOD;
  if (!(isUndo || isRedo) || isTaken) return;
  // Elsewhere the browser would change the field that was left last.
  event.preventDefault();
  if (isTextField(event.target) && !event.isComposing) step(event.target, isUndo);
}

function step(field: TextField, isUndo: boolean): void {
  if (field.readOnly || field.disabled) return;
  const { history } = look(field, false);
  const at = findDraftHistory(history, isUndo);
  const entry = history.entries[at];
  if (!entry) return;
  typings.set(field, { history: { ...history, at }, run: undefined, isByKeys: false });
  entry.restore?.();
  // React takes a text that is set in its own way for one that it knows.
  const { prototype } = field instanceof HTMLInputElement ? HTMLInputElement : HTMLTextAreaElement;
  Object.getOwnPropertyDescriptor(prototype, "value")?.set?.call(field, entry.text);
  const inputType = isUndo ? "historyUndo" : "historyRedo";
  field.dispatchEvent(new InputEvent("input", { inputType, bubbles: true }));
  field.setSelectionRange(...entry.selection);
  showCaret(field);
}

/** A field scrolls to its caret when it gets the focus. */
function showCaret(field: TextField): void {
  const { scrollHeight, clientHeight, scrollWidth, clientWidth } = field;
  if (scrollHeight <= clientHeight && scrollWidth <= clientWidth) return;
  moveFocusQuietly(() => {
    field.blur();
    field.focus();
  });
}

export function ownTypingUndo(): void {
  document.addEventListener("beforeinput", onBeforeInput, true);
  document.addEventListener("compositionstart", onCompositionStart, true);
  // Once the page has answered.
  document.addEventListener("input", onInput);
  addEventListener("keydown", onKeyDown);
}
