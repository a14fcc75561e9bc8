// Reminders for tests, booked the way people do it: they ask, and press the button of the card.

import { uiCondition } from "@orvane/protocol/cards/expression/evaluate";
import type { UiState } from "@orvane/protocol/cards/expression/values";
import { collectUiInputs, uiSubmissionFields } from "@orvane/protocol/cards/form-fields";
import { formatUiSubmit } from "@orvane/protocol/cards/form-submission";
import { childLists, type UiNode, type UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import type { ChatBody } from "./conversation/message-bodies.ts";
import type { Store } from "./store/store.ts";

/** What a page sends for a card after these changes, or "" while its button can't be pressed. */
export function pressed(card: unknown, ref: string, changes: UiState = {}): string {
  const { spec, errors } = validateUiSpec(card);
  if (!spec || errors.length > 0) throw new Error(`No card: ${errors.join()}`);
  const state = { ...spec.state, ...changes };
  const shown = (nodes: readonly UiNode[]): readonly UiNode[] =>
    nodes
      .filter(({ when }) => when === undefined || uiCondition(when, state))
      .flatMap((node) => [node, ...childLists(node).flatMap(shown)]);
  const button = shown(spec.children).find(
    (node): node is UiNodeOf<"button"> => node.type === "button" && node.action === "send",
  );
  if (!button || (button.disabled && uiCondition(button.disabled, state))) return "";
  const fields = uiSubmissionFields(button, state, collectUiInputs(spec.children));
  return formatUiSubmit({ ref, rev: 1, label: button.label, fields });
}

export async function remind(
  store: Store,
  send: (text: string) => Promise<unknown>,
  text: string,
): Promise<void> {
  const cards = () =>
    store
      .values<string>("SELECT body FROM messages WHERE body LIKE '%reminderLocale%'")
      .flatMap((body) => (JSON.parse(body) as ChatBody).blocks)
      .filter((block) => block.type === "ui");
  const known = new Set(cards().map(({ id }) => id));
  await send(text);
  for (;;) {
    // Others may ask at the same time.
    const card = cards().find(
      ({ id, spec }) => !known.has(id) && text.includes(String(stateOf(spec).what)),
    );
    if (card) {
      await send(pressed(card.spec, card.id));
      return;
    }
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
}

const stateOf = (card: unknown): UiState => validateUiSpec(card).spec?.state ?? {};
