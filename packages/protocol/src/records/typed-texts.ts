/** What somebody has begun to write in a form, or chosen in a card, and not saved. */
export interface TypedText {
  readonly account_key: string;
  /** The form or card. Ids in it, or in the texts, say what they belong to, and go with. */
  readonly place: string;
  /** As the page wrote it; empty once there is nothing. */
  readonly texts: string;
}
