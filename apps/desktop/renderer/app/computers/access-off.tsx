import type { ReactNode } from "react";
import { useCoreQuery } from "../../data/hooks.ts";
import { SettingsBox } from "../../design/settings.tsx";
import { AccessRow } from "./my-computer.tsx";

/**
 * Whoever turned off the access to this computer finds none that is online, nor any program on
 * it. They get the switch, and everybody else the advice for that.
 */
export function UnlessAccessIsOff({ children }: { readonly children: ReactNode }) {
  const { data: own } = useCoreQuery(["computer"], "computer.getStatus", {});
  return own?.paused ? (
    <SettingsBox>
      <AccessRow computer={own} />
    </SettingsBox>
  ) : (
    children
  );
}
