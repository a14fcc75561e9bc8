// What agents did on a computer that somebody lends, and who asked them to.

import type { ComputerDeed } from "@orvane/protocol/records/computers";
import { toolIcon } from "../../cards/computer/approval-card.tsx";
import { showControls } from "../../cards/visible-controls.ts";
import { SettingsBox } from "../../design/settings.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { isolateNames } from "../../i18n/right-to-left.ts";

/**
 * Without deeds it renders nothing at all, so no title stands above an empty box. The deeds are
 * shown in the order in which they arrive; nothing is sorted here.
 */
export function ComputerDeeds({ deeds }: { readonly deeds: readonly ComputerDeed[] }) {
  const { t, formatDateTime } = useI18n();
  if (deeds.length === 0) return null;
  return (
    <section className="flex flex-col gap-2">
      <h2 className="font-medium text-muted-foreground text-xs">
        {t("desktop.my_computer.deeds_title")}
      </h2>
      <SettingsBox>
        {deeds.map(({ id, agent, tool, what, asked_by, asked_in, at }) => {
          // Kept under a capitalised name because JSX takes a lowercase tag for an HTML element,
          // not for a component held in a variable.
          const Icon = toolIcon(tool);
          // Drops names that are null or empty, so no separator is left dangling: an agent "Ada"
          // with nobody in asked_by and nothing in asked_in gives "Ada · " and the time. The names
          // that remain go through showControls first and isolateNames second; the formatted time
          // skips both.
          const names = [agent, asked_by, asked_in].filter(Boolean);
          const time = formatDateTime(at, { dateStyle: "medium", timeStyle: "short" });
          return (
            <div key={id} className="flex gap-3 px-3.5 py-2.5">
              <Icon className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
              <div className="min-w-0 grow">
                <p className="max-h-24 overflow-y-auto whitespace-pre-wrap break-all font-mono text-xs">
                  {showControls(what)}
                </p>
                <p className="break-words text-muted-foreground text-xs">
                  {[...names.map((name) => isolateNames(showControls(name))), time].join(" · ")}
                </p>
              </div>
            </div>
          );
        })}
      </SettingsBox>
    </section>
  );
}
