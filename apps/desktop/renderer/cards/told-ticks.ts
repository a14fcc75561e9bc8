// Where the agent wants to know, each tick in a checklist is a message: "✓ Passport". So the
// conversation tells, on every computer, what was ticked last.

import { fillTemplate } from "@orvane/protocol/cards/expression/evaluate";
import { childLists, type UiNode, type UiSpec } from "@orvane/protocol/cards/spec/nodes";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import { isRecord } from "@orvane/protocol/raw-record";
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { oncePer } from "@orvane/protocol/remembered";
import type { ToldTick } from "../prose/submit-context.ts";

const tickMessage = /^([✓☐]) (.+)$/su;

export const formatTick = (label: string, isTicked: boolean) => `${isTicked ? "✓" : "☐"} ${label}`;

/** The items of a card that the agent wants to hear of. */
const itemsOf = oncePer((card: object): ReadonlySet<string> => {
  const { spec } = validateUiSpec(card);
  return new Set(spec && labelsIn(spec.children, spec));
});

function labelsIn(nodes: readonly UiNode[], spec: UiSpec): readonly string[] {
  return nodes.flatMap((node) =>
    node.type === "checklist" && node.send === true
      ? node.items.map(({ label }) => fillTemplate(label, spec.state ?? {}).trim())
      : childLists(node).flatMap((list) => labelsIn(list, spec)),
  );
}

/** A tick belongs to the latest card above it that has such an item. */
export function toldTicks(
  messages: readonly ChatMessage[],
  outbox: readonly OutboxItem[],
): readonly ToldTick[] {
  const cards: { readonly id: string; readonly spec: unknown }[] = [];
  const told = new Map<string, ToldTick>();
  const hear = (text: string) => {
    const [, sign, label = ""] = tickMessage.exec(text.trim()) ?? [];
    const card =
      sign && cards.findLast(({ spec }) => isRecord(spec) && itemsOf(spec).has(label))?.id;
    if (!card) return;
    const key = `${card} ${label}`;
    const times = (told.get(key)?.times ?? 0) + 1;
    told.set(key, { card, label, isTicked: sign === "✓", times });
  };
  for (const { author, blocks } of messages)
    for (const block of blocks) {
      if (block.type === "ui") cards.push(block);
      else if (block.type === "text" && author === "human") hear(block.text);
    }
  for (const { content } of outbox) hear(content);
  return [...told.values()];
}
