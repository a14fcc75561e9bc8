/*
 * Draws a strip of tabs and one panel for each, tied together by their index, with the first open
 * at the start. The content of a panel comes from the function that the caller passes in. Panels
 * stay mounted while hidden, so what their children hold survives a change of tab.
 */
import { Tabs } from "@base-ui/react/tabs";
import type { UiNode } from "@orvane/protocol/cards/spec/nodes";
import type { ReactNode } from "react";
import { type NodeProps, uiTemplateText } from "../node-env.ts";
import { tabLook } from "../tab-look.ts";

interface TabsProps extends NodeProps<"tabs"> {
  readonly renderNodes: (nodes: readonly UiNode[]) => ReactNode;
}

/**
 * A label that is blank once filled gives way to its place, so the third tab would read 3.
 */
export function UiTabs({ node, env, renderNodes }: TabsProps) {
  const text = uiTemplateText(env);
  return (
    <Tabs.Root defaultValue={0} className="min-w-0">
      <Tabs.List className="flex overflow-x-auto border-b">
        {node.tabs.map((tab, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a tab is its place
          <Tabs.Tab key={index} value={index} dir="auto" className={tabLook}>
            {text(tab.label).trim() || index + 1}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {node.tabs.map((tab, index) => (
        <Tabs.Panel
          // biome-ignore lint/suspicious/noArrayIndexKey: a tab is its place
          key={index}
          value={index}
          keepMounted
          className="flex flex-col gap-3 pt-3"
        >
          {renderNodes(tab.children)}
        </Tabs.Panel>
      ))}
    </Tabs.Root>
  );
}
