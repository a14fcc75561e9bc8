// A task list in an agent's message is answered by ticking it: each change goes
// back to the agent as a short message of its own.

import { type ComponentProps, useContext, useState } from "react";
import { UiSubmitContext } from "./submit-context.ts";

export function TaskListCheckbox({
  node: _node,
  ...input
}: ComponentProps<"input"> & { node?: unknown }) {
  return input.type === "checkbox" ? (
    <AnsweringCheckbox written={input.checked === true} />
  ) : (
    <input {...input} />
  );
}

function AnsweringCheckbox({ written }: { readonly written: boolean }) {
  const { send } = useContext(UiSubmitContext);
  const [chosen, setChosen] = useState<boolean>();
  const checked = chosen ?? written;

  const answer = async (box: HTMLInputElement) => {
    const item = ownWords(box.closest("li"));
    if (!send || !item) return;
    setChosen(!checked);
    // The box tells what the agent knows.
    if (!(await send(`${checked ? "☐" : "✓"} ${item}`))) setChosen(checked);
  };

  return (
    <input
      type="checkbox"
      className="mr-1.5 size-3.5 translate-y-0.5 accent-primary"
      checked={checked}
      disabled={!send}
      onChange={(event) => void answer(event.currentTarget)}
    />
  );
}

/** Without the items below it, which have boxes of their own. */
function ownWords(item: Element | null): string | undefined {
  const copy = item?.cloneNode(true) as Element | undefined;
  for (const part of copy?.querySelectorAll("ul, ol, .select-none") ?? []) part.remove();
  return copy?.textContent.trim();
}
