import type { UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import { mergeClassNames } from "../../design/class-names.ts";
import { type UiNodeEnv, uiTemplateText } from "../node-env.ts";

interface ChecklistProps {
  readonly node: UiNodeOf<"checklist">;
  readonly env: UiNodeEnv;
}

/** Items to tick off; where the agent wants to know, each tick is a message. */
export function UiChecklist({ node, env }: ChecklistProps) {
  const text = uiTemplateText(env);
  const canSend = node.send === true && env.send !== undefined && !env.streaming;

  const tick = async (item: string, ticked: boolean, label: string) => {
    env.tick(item, ticked);
    // The box tells what the agent knows.
    if (canSend && !(await env.send?.(`${ticked ? "✓" : "☐"} ${label}`))) env.tick(item, !ticked);
  };

  return (
    <div dir="auto" className="flex flex-col gap-1.5">
      {node.title && <p className="font-medium">{text(node.title)}</p>}
      {node.items.map((item, index) => {
        const label = text(item.label);
        const key = `${env.checklists.indexOf(node)}.${index}`;
        const ticked = env.ticks[key] ?? item.done === true;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place
          <label key={index} className="flex items-start gap-2">
            <input
              type="checkbox"
              checked={ticked}
              disabled={node.send === true && !canSend}
              onChange={() => void tick(key, !ticked, label)}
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
