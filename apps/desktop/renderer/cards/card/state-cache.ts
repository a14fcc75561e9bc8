// What people chose in cards that they haven't submitted. A row that leaves the
// timeline is taken apart, and must find its choices when it comes back.

import type { UiState } from "@orvane/protocol/cards/expression/values";

const CACHE_LIMIT = 100;

/** The oldest change first. */
export const uiCardStateCache = new Map<string, UiState>();

export function rememberUiCardState(id: string, state: UiState): void {
  uiCardStateCache.delete(id);
  uiCardStateCache.set(id, state);
  const oldest = uiCardStateCache.keys().next();
  if (uiCardStateCache.size > CACHE_LIMIT && !oldest.done) uiCardStateCache.delete(oldest.value);
}
