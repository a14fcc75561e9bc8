// What people chose and ticked in cards. A row that leaves the timeline is taken apart, and must
// find it when it comes back, be it after a new start of the application.

import type { UiState } from "@orvane/protocol/cards/expression/values";
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { isRecord } from "@orvane/protocol/raw-record";
import { useTypedTexts } from "../../data/typed-texts.ts";

interface CardChoices {
  /** Until the card is submitted. */
  readonly state: UiState;
  /** By checklist and item. */
  readonly ticks: Readonly<Record<string, boolean>>;
}

export interface KeptCard {
  readonly read: () => CardChoices;
  readonly remember: (change: (choices: CardChoices) => Partial<CardChoices>) => void;
}

const nothing: CardChoices = { state: {}, ticks: {} };

/** They go with the conversation that they name. */
export function useKeptCard(
  id: string | undefined,
  conversation: ConvStreamId | undefined,
): KeptCard {
  const texts = useTypedTexts();
  const place = `cards/${id}`;
  const read = () => ({ ...nothing, ...(id !== undefined && texts.read(place)) });
  return {
    read,
    remember(change) {
      if (id === undefined) return;
      const before = read();
      const { state, ticks } = { ...before, ...change(before) };
      const isEmpty = Object.keys(state).length + Object.keys(ticks).length === 0;
      texts.keep(place, isEmpty ? {} : { state, ticks, conversation });
    },
  };
}

/** What the cards in the page show by now, which isn't what they came with. */
export const shownStates = new WeakMap<object, UiState>();

/** The card as its reader has it before them, for whoever tells its words. */
export function cardAsShown(card: unknown): unknown {
  const state = isRecord(card) && shownStates.get(card);
  return state ? { ...card, state } : card;
}
