import { useState } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import type { ToldTick } from "../../prose/submit-context.ts";
import { type NodeProps, uiTemplateText } from "../node-env.ts";
import { formatTick } from "../told-ticks.ts";

/** Items to tick off; where the agent wants to know, each tick is a message. */
export function UiChecklist({ node, env }: NodeProps<"checklist">) {
  const text = uiTemplateText(env);
  const canSend = node.send === true && env.send !== undefined && !env.streaming;

  /** How often the agent had heard of an item when it was ticked here. */
  const [timesTold, setTimesTold] = useState<Readonly<Record<string, number>>>({});

  const tick = async (item: string, ticked: boolean, label: string, told: ToldTick | undefined) => {
    setTimesTold((before) => ({ ...before, [item]: told?.times ?? 0 }));
    env.tick(item, ticked);
    if (canSend && !(await env.send(formatTick(label, ticked)))) env.tick(item, !ticked);
  };

  return (
    <div dir="auto" className="flex flex-col gap-1.5">
      {node.title && <p className="font-medium">{text(node.title)}</p>}
      {node.items.map((item, index) => {
        const label = text(item.label);
        const key = `${env.checklists.indexOf(node)}.${index}`;
        const told = env.toldTicks.find((one) => node.send && one.label === label.trim());
        // The box tells what the agent knows, wherever it was ticked.
        const isNews = told && told.times !== timesTold[key];
        const ticked = (isNews ? told.isTicked : env.ticks[key]) ?? item.done === true;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place
          <label key={index} className="flex items-start gap-2">
            <input
              type="checkbox"
              checked={ticked}
              disabled={node.send === true && !canSend}
              onChange={() => void tick(key, !ticked, label, told)}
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
