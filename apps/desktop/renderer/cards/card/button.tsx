// Buttons of a card change its state or answer the agent. A form is answered once: its
// buttons can't be pressed until the answer stands in the conversation and locks the card.

import { evaluateUiExpression, uiCondition } from "@orvane/protocol/cards/expression/evaluate";
import type { UiState, UiValue } from "@orvane/protocol/cards/expression/values";
import { uiPlainSendText, uiSubmissionFields } from "@orvane/protocol/cards/form-fields";
import { formatUiSubmit } from "@orvane/protocol/cards/form-submission";
import type { UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import { Check, SendHorizontal } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { Button } from "../../design/button.tsx";
import { leavesWhenPressed } from "../../design/focus.ts";
import { type NodeProps, uiTemplateText, useThreadsText } from "../node-env.ts";

/**
 * Milliseconds that a plain button stays disabled with its check mark after a send that worked.
 */
const SENT_SHOWN_MS = 1500;

export function UiButton({ node, env }: NodeProps<"button">) {
  return node.action === "set" ? (
    <SetButton node={node} env={env} />
  ) : (
    <SendButton node={node} env={env} />
  );
}

const variantOf = ({ variant }: UiNodeOf<"button">) =>
  variant === "secondary" ? "outline" : "default";

const ownSize = "h-auto min-h-8 w-fit max-w-full whitespace-normal py-1";

/**
 * A button without a condition is enabled; with one, it is worked out anew from the scope on each
 * render.
 */
const isDisabled = ({ disabled }: UiNodeOf<"button">, scope: UiState) =>
  disabled !== undefined && uiCondition(disabled, scope);

function SetButton({ node, env }: NodeProps<"button">) {
  const assign = () => {
    // All expressions read the same scope before anything is set, so their order doesn't matter:
    // with a = 1 and b = 2, setting a to b and b to a gives a = 2 and b = 1.
    const results = Object.entries(node.set ?? {}).flatMap(
      ([name, source]): [string, UiValue][] => {
        const value = evaluateUiExpression(source, env.scope);
        // A result that is undefined or NaN drops its name from what is set; 0, false and empty
        // text are kept. The outer brackets are the ones flatMap removes, which leaves the pair
        // whole.
        return value === undefined || Number.isNaN(value) ? [] : [[name, value]];
      },
    );
    env.set(Object.fromEntries(results));
  };
  return (
    <Button
      dir="auto"
      className={ownSize}
      variant={variantOf(node)}
      disabled={env.locked || isDisabled(node, env.scope)}
      onClick={assign}
    >
      {uiTemplateText(env)(node.label)}
    </Button>
  );
}

function SendButton({ node, env }: NodeProps<"button">) {
  const text = useThreadsText();
  const [busy, setBusy] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A card can go away while the check mark still shows; its timer must not outlive it.
  useEffect(() => () => clearTimeout(timer.current), []);
  const { id, send, scope, inputs, locked, streaming, isAnswering, setAnswering } = env;
  const label = uiTemplateText(env)(node.label);
  // Decides between the two kinds of sending. A button that includes at least one field answers a
  // form under the card's id; a missing or empty include leaves ref undefined, and the button
  // sends plain text.
  const ref = node.include?.length ? id : undefined;

  // Only a form's button turns into this mark. A plain one stays usable in a locked card. The
  // return has to stay below the hooks, which must run on every render.
  if (locked && ref !== undefined) {
    return (
      <span className="inline-flex h-8 w-fit items-center gap-1.5 rounded-full bg-success-soft px-3 font-medium text-success">
        <Check className="size-4" /> {text("ui_submitted")}
      </span>
    );
  }

  const answer = async () => {
    if (!send) return;
    setBusy(true);
    // busy disables this button alone; isAnswering comes from env and disables the form buttons
    // that read it, too.
    if (ref !== undefined) setAnswering(true);
    const fields = uiSubmissionFields(node, scope, inputs);
    const isSent = await send(
      ref === undefined
        ? uiPlainSendText(node, scope, inputs)
        : formatUiSubmit({ ref, rev: 1, label, fields }),
    );
    // A send that fails frees the button for another try. After a form is sent, busy and
    // isAnswering are left on purpose, so nothing can be pressed before the card is locked. A
    // plain button frees itself by the timer.
    if (!isSent) {
      setBusy(false);
      if (ref !== undefined) setAnswering(false);
    } else if (ref === undefined) timer.current = setTimeout(() => setBusy(false), SENT_SHOWN_MS);
  };
  return (
    <Button
      {...leavesWhenPressed}
      dir="auto"
      className={ownSize}
      variant={variantOf(node)}
      disabled={
        !send || streaming || busy || (ref !== undefined && isAnswering) || isDisabled(node, scope)
      }
      title={send ? undefined : text("ui_send_unavailable")}
      onClick={() => void answer()}
    >
      {busy ? <Check /> : <SendHorizontal />}
      {label}
    </Button>
  );
}
