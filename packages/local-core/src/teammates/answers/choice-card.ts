import type { Reply } from "./reply.ts";

/** Pressed, each of them is said as it stands. In a group, a card only shows. */
export function choiceCard(labels: readonly string[], inGroup = false): Pick<Reply, "card"> {
  const children = labels.map((label) =>
    inGroup ? { type: "text", text: label } : { type: "button", label, action: "send" },
  );
  return { card: { children } };
}
