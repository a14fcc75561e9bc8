/*
 * Checks, on one conversation with two cards, which card a tick message counts for and which state
 * is the last.
 */
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { expect, test } from "vitest";
import { message } from "../dev/workspace-answers.ts";
import { toldTicks } from "./told-ticks.ts";

/**
 * Without `send: true` the items of this checklist would not be listened for.
 */
function card(id: string, ...items: string[]): ChatMessage {
  const children = [{ type: "checklist", send: true, items }];
  const told = message(id, "agent", "");
  return { ...told, blocks: [{ type: "ui", id, spec: { children } }] };
}

test("A tick is read back from the conversation, for the latest card that has the item", () => {
  // Three messages count for nothing: m0 stands above every card, m3 is the agent's, and no card
  // has Shoes.
  const messages = [
    message("m0", "human", "✓ Passport"),
    card("first", "Passport", "Visa"),
    card("second", "Passport", "Keys"),
    message("m1", "human", "✓ Passport"),
    message("m2", "human", "✓ Visa"),
    message("m3", "agent", "✓ Keys"),
    message("m4", "human", "✓ Shoes"),
  ];
  // The outbox is read after the messages, so this unticks Passport and brings `times` to 2.
  const onItsWay = { content: "☐ Passport" } as OutboxItem;
  expect(toldTicks(messages, [onItsWay])).toEqual([
    { card: "second", label: "Passport", isTicked: false, times: 2 },
    { card: "first", label: "Visa", isTicked: true, times: 1 },
  ]);
});
