// What people have typed into forms and cards and not saved. The pages say where it belongs;
// triggers of the store take it away with that.

import type { TypedText } from "@orvane/protocol/records/typed-texts";
import type { Command, Query } from "../call.ts";
import { text } from "../input.ts";
import type { Store } from "../store/store.ts";

/** Ticks and choices of older cards are given up. */
const CARDS_KEPT = 100;

/** Those of all accounts: a page asks before it knows whom it shows. */
export const getTyped: Query<"typed.get"> = ({ store }) =>
  store.all<TypedText>("SELECT account_key, place, texts FROM typed_texts");

export const keepTyped: Command<"typed.keep"> = ({ store }, args, changes) => {
  const typed = {
    account_key: text(args, "account_key"),
    place: text(args, "place"),
    texts: text(args, "texts"),
  };
  // A page may be late with the words of somebody who has just left.
  if (typed.texts !== "" && !isKnown(store, typed.account_key)) return;
  keepTypedText(store, typed);
  changes.tell("typed", "typed_changed", typed);
};

const isKnown = (store: Store, key: string) =>
  store.has(
    `SELECT 1 WHERE EXISTS (SELECT 1 FROM sign_ins WHERE account_id = @key)
       OR EXISTS (SELECT 1 FROM service_accounts WHERE key = @key)`,
    { key },
  );

/** An empty text leaves nothing. */
export function keepTypedText(store: Store, { account_key: key, place, texts }: TypedText): void {
  if (texts === "") {
    store.run("DELETE FROM typed_texts WHERE account_key = ? AND place = ?", key, place);
    return;
  }
  store.insert("typed_texts", { account_key: key, place, texts, typed_at: Date.now() }, "REPLACE");
  if (place.startsWith("cards/"))
    store.run(
      `DELETE FROM typed_texts WHERE account_key = @key AND place GLOB 'cards/*' AND typed_at < (
         SELECT typed_at FROM typed_texts WHERE account_key = @key AND place GLOB 'cards/*'
         ORDER BY typed_at DESC LIMIT 1 OFFSET @most)`,
      { key, most: CARDS_KEPT - 1 },
    );
}

/** A service deleted what these words were for. Forms that only mention it stay. */
export function dropTypedFor(store: Store, accountKey: string, id: string): void {
  store.run(
    `DELETE FROM typed_texts WHERE account_key = @accountKey
       AND (instr(place, @id) OR (place GLOB 'cards/*' AND instr(texts, @id)))`,
    { accountKey, id },
  );
}
