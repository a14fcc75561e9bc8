/*
 * Shows the keyboard shortcuts in a dialog, sorted into groups that stand in two columns. The rows
 * are built from the shared shortcut table whenever the dialog's content is drawn; the quick-ask
 * keys are the exception and come from the core. Whether the dialog is open is kept in the
 * workbench store, so a key, the palette or a navigation event can open it without a reference to
 * this component.
 */
import type { QuickAskShortcutState } from "@orvane/protocol/bridge";
import {
  type ShortcutDefinition,
  type ShortcutId,
  shortcutTable,
} from "@orvane/protocol/shortcuts";
import { Keyboard } from "lucide-react";
import { useRef } from "react";
import { useCoreQuery } from "../../data/hooks.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../design/dialog.tsx";
import { Kbd } from "../../design/kbd.tsx";
import { formatChord, platformName, shortcutLabels } from "../../design/keys.ts";
import { hasText } from "../../i18n/catalogs/page-catalogs.ts";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * A definition may have no group. It then matches none of the names below and gets no row.
 */
type ShortcutGroup = NonNullable<ShortcutDefinition["group"]>;

/**
 * The id is that of the first shortcut in the row and serves as its React key. The keys array
 * stays writable because later neighbours add theirs to it.
 */
interface ShortcutRow {
  readonly id: ShortcutId;
  readonly label: string | null;
  readonly keys: string[];
}

/** Neighbours of one label share a row. */
function shortcutGroupRows(
  group: ShortcutGroup,
  quickAsk?: QuickAskShortcutState,
): readonly ShortcutRow[] {
  const rows: ShortcutRow[] = [];
  for (const [id, definition] of Object.entries(shortcutTable) as [
    ShortcutId,
    ShortcutDefinition,
  ][]) {
    const { label } = definition;
    // This is the last row of the wanted group, since entries of other groups are passed over
    // without a push. Two entries with the same label therefore merge even if one of another group
    // stands between them in the table: with one key each they give one row with two keys. An
    // entry without a label starts its own row.
    const last = rows.at(-1);
    if (definition.group !== group) continue;
    // The user may have changed or switched off this shortcut, so its keys aren't taken from the
    // table. Before the core has answered, while it is disabled, or when it conflicts, it has no
    // row.
    if (id === "quickAsk") {
      if (quickAsk?.enabled && !quickAsk.conflict)
        rows.push({ id, label, keys: [formatChord(quickAsk.keys)] });
    } else if (label && last?.label === label) last.keys.push(...shortcutLabels(id));
    else rows.push({ id, label, keys: shortcutLabels(id) });
  }
  return rows;
}

/**
 * The order here is the order on screen, and a group that isn't named here isn't shown. The first
 * name of each column is also its React key, so no column may be empty.
 */
const columns: readonly (readonly ShortcutGroup[])[] = [
  ["common", "switch", "global"],
  ["composer", "message"],
];

export function ShortcutsDialog() {
  const { t } = useI18n();
  const open = useWorkbenchState((state) => state.shortcutsOpen);
  const { setShortcutsOpen } = useWorkbenchActions();
  // Asked only while the dialog is open. The component itself stays mounted in the shell, and
  // would otherwise ask at the start for keys that nobody looks at.
  const { data: quickAsk } = useCoreQuery([], "system.getQuickAskShortcut", {}, { enabled: open });
  const overview = useRef<HTMLDivElement>(null);
  return (
    <Dialog open={open} onOpenChange={setShortcutsOpen}>
      {/* On the button that closes it, who listens would stand behind all that it shows. */}
      <DialogContent ref={overview} initialFocus={overview} className="sm:max-w-180">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Keyboard className="size-4 text-muted-foreground" /> {t("desktop.shortcuts.title")}
          </DialogTitle>
          {/* The menus of other systems can't be searched. */}
          {platformName === "macos" && (
            <DialogDescription>{t("desktop.shortcuts.description")}</DialogDescription>
          )}
        </DialogHeader>
        <div className="grid gap-x-10 gap-y-5 sm:grid-cols-2">
          {columns.map((groups) => (
            <div key={groups[0]} className="flex flex-col gap-5">
              {groups.map((group) => {
                // A group without rows draws no heading either, which can happen when the
                // quick-ask row is left out.
                const rows = shortcutGroupRows(group, quickAsk);
                return (
                  rows.length > 0 && (
                    <section key={group}>
                      <h3 className="mb-1 text-muted-foreground text-xs">
                        {t(`desktop.shortcuts.group_${group}`)}
                      </h3>
                      <dl>
                        {rows.map(({ id, label, keys }) => (
                          <div
                            key={id}
                            className="flex min-h-8 items-center justify-between gap-4 border-b last:border-0"
                          >
                            {/* Screen readers read all of it as one text. */}
                            <dt className="after:sr-only after:content-[':_']">
                              {label && hasText(label) && t(label)}
                            </dt>
                            <dd className="flex shrink-0 gap-1 *:after:sr-only *:after:content-[',_']">
                              {keys.map((text) => (
                                <Kbd key={text}>{text}</Kbd>
                              ))}
                            </dd>
                          </div>
                        ))}
                      </dl>
                    </section>
                  )
                );
              })}
            </div>
          ))}
        </div>
        <DialogFooter className="items-center text-muted-foreground text-xs">
          {platformName === "macos" && (
            <span className="mr-auto">{t("desktop.shortcuts.customize_hint")}</span>
          )}
          <span className="flex items-center gap-1.5">
            <Kbd>esc</Kbd> {t("common.components.close")}
          </span>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
