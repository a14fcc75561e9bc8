import type { UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import { useState } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { type UiNodeEnv, uiTemplateText } from "../node-env.ts";

interface ChecklistProps {
  readonly node: UiNodeOf<"checklist">;
  readonly env: UiNodeEnv;
}

/** Items to tick off; where the agent wants to know, each tick is a message. */
export function UiChecklist({ node, env }: ChecklistProps) {
  const text = uiTemplateText(env);
  const [ticks, setTicks] = useState<ReadonlyMap<number, boolean>>(new Map());
  const canSend = node.send === true && env.send !== undefined && !env.streaming;

  const tick = async (index: number, ticked: boolean, label: string) => {
    const choose = (value: boolean) => setTicks((before) => new Map(before).set(index, value));
    choose(ticked);
    // The box tells what the agent knows.
    if (canSend && !(await env.send?.(`${ticked ? "✓" : "☐"} ${label}`))) choose(!ticked);
  };

  return (
    <div dir="auto" className="flex flex-col gap-1.5">
      {node.title && <p className="font-medium">{text(node.title)}</p>}
      {node.items.map((item, index) => {
        const label = text(item.label);
        const ticked = ticks.get(index) ?? item.done === true;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place
          <label key={index} className="flex items-start gap-2">
            <input
              type="checkbox"
              checked={ticked}
              disabled={node.send === true && !canSend}
              onChange={() => void tick(index, !ticked, label)}
              className="mt-0.5 size-3.5 shrink-0 accent-primary"
            />
            <span className={mergeClassNames(ticked && "text-muted-foreground line-through")}>
              {label}
            </span>
          </label>
        );
      })}
    </div>
  );
}
