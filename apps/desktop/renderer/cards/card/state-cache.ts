// What people chose and ticked in cards. A row that leaves the timeline is taken apart, and must
// find it when it comes back, be it after a new start of the application.

import type { UiState } from "@orvane/protocol/cards/expression/values";
import { isRecord } from "@orvane/protocol/raw-record";
import { readStored, writeStored } from "../../data/stored.ts";
import { unsavedKey } from "../../data/unsaved.ts";

const CARDS_KEPT = 100;

export interface CardChoices {
  /** Until the card is submitted. */
  readonly state: UiState;
  /** By checklist and item. */
  readonly ticks: Readonly<Record<string, boolean>>;
}

const nothing: CardChoices = { state: {}, ticks: {} };

/** The oldest change first. */
function storedCards(account: string): Map<string, CardChoices> {
  try {
    const stored: unknown = JSON.parse(readStored(unsavedKey(account, "cards")) ?? "{}");
    return new Map(isRecord(stored) ? (Object.entries(stored) as [string, CardChoices][]) : []);
  } catch {
    return new Map();
  }
}

export function choicesInCard(account: string, id: string | undefined): CardChoices {
  return { ...nothing, ...(id !== undefined && storedCards(account).get(id)) };
}

/** Other windows may show other cards, so that only this one's choices are written. */
export function rememberInCard(
  account: string,
  id: string | undefined,
  change: (choices: CardChoices) => Partial<CardChoices>,
): void {
  if (id === undefined) return;
  const cards = storedCards(account);
  const before = { ...nothing, ...cards.get(id) };
  cards.delete(id);
  cards.set(id, { ...before, ...change(before) });
  const kept = [...cards].slice(-CARDS_KEPT);
  writeStored(unsavedKey(account, "cards"), JSON.stringify(Object.fromEntries(kept)));
}
