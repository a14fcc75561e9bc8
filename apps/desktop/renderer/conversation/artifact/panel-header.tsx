/*
 * Draws the bar above an opened file: its name, its type and size, and the buttons that act on it.
 * The bar holds no state of the file; mode and size of the panel come in as props, and clicks go
 * back out through callbacks. Only the menu button has state of its own, which lasts as long as
 * the system's menu is open.
 */
import type { PopupMenuItem } from "@orvane/protocol/bridge";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { ArrowLeft, Download, Ellipsis, Maximize2, Minimize2, X } from "lucide-react";
import { type MouseEvent, type ReactNode, useState } from "react";
import { fileTypeInfo } from "../../design/files/kinds.ts";
import { middleEllipsis } from "../../design/files/names.ts";
import { HintedButton, headerButton } from "../../design/icon-button.tsx";
import { SegmentedControl } from "../../design/segmented-control.tsx";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useFileSummary } from "../files/file-label.tsx";
import { onlyBeside } from "../panel-room.ts";
import type { TextView } from "./text-preview.tsx";

interface PanelHeaderButtonProps {
  readonly icon: ReactNode;
  readonly label: string;
  readonly shortcut?: string;
  /**
   * The click itself is passed on, so whoever handles it can look at the event.
   */
  readonly onClick: (click: MouseEvent) => void;
}

function PanelHeaderButton({ icon, label, shortcut, onClick }: PanelHeaderButtonProps) {
  return (
    <HintedButton label={label} shortcut={shortcut} onClick={onClick} className={headerButton}>
      {icon}
    </HintedButton>
  );
}

interface PanelHeaderProps {
  readonly file: AttachmentOpenRequest;
  /** Some files can run and be read. For all others this is null. */
  readonly htmlMode: TextView["htmlMode"] | null;
  readonly expanded: boolean;
  readonly menu: readonly PopupMenuItem[];
  /**
   * Without this callback there is no way back to a thread, and the button is left out.
   */
  readonly onBackToThread?: ((click: MouseEvent) => void) | undefined;
  readonly onHtmlMode: (mode: TextView["htmlMode"]) => void;
  readonly onToggleExpanded: () => void;
  readonly onSaveAs: () => void;
  /**
   * Gets the id of the chosen menu item.
   */
  readonly onMenu: (id: string) => void;
  readonly onClose: (click: MouseEvent) => void;
}

export function PanelHeader(props: PanelHeaderProps) {
  const { file, htmlMode, expanded, onBackToThread } = props;
  const { t } = useI18n();
  const summaryOf = useFileSummary();
  const { extLabel } = fileTypeInfo(file.name, file.url, file.mimeType);
  // The bar drags the window, so its buttons are taken out of that region; otherwise they would
  // get no clicks. The bar is also a container for queries, which lets the type and size disappear
  // when the bar itself is narrow, however wide the window is.
  return (
    <header className="@container flex h-12 shrink-0 items-center gap-0.5 border-b px-3 [-webkit-app-region:drag] [&_button]:[-webkit-app-region:no-drag]">
      {onBackToThread && (
        <PanelHeaderButton
          icon={<ArrowLeft />}
          label={t("desktop.preview.back_to_thread")}
          shortcut="esc"
          onClick={onBackToThread}
        />
      )}
      <span title={file.name} className="ml-1 truncate font-medium">
        {middleEllipsis(file.name, 26)}
      </span>
      <span className="@max-md:hidden ml-2 shrink-0 text-muted-foreground text-xs">
        {summaryOf(extLabel, file.sizeBytes)}
      </span>
      <span className="ml-auto" />
      {htmlMode && <ModeSwitch mode={htmlMode} onChange={props.onHtmlMode} />}
      <span className={onlyBeside}>
        <PanelHeaderButton
          icon={expanded ? <Minimize2 /> : <Maximize2 />}
          label={t(`settings.threads.preview_${expanded ? "shrink" : "expand"}`)}
          onClick={props.onToggleExpanded}
        />
      </span>
      <PanelHeaderButton
        icon={<Download />}
        label={t("settings.threads.attachment_download")}
        onClick={props.onSaveAs}
      />
      <MoreActions menu={props.menu} onChoose={props.onMenu} />
      <PanelHeaderButton icon={<X />} label={t("desktop.preview.close")} onClick={props.onClose} />
    </header>
  );
}

interface ModeSwitchProps {
  readonly mode: TextView["htmlMode"];
  readonly onChange: (mode: TextView["htmlMode"]) => void;
}

/**
 * Offers running and reading the source. The values also complete the translation keys, so a new
 * mode needs a text of its own.
 */
function ModeSwitch({ mode, onChange }: ModeSwitchProps) {
  const { t } = useI18n();
  return (
    <SegmentedControl
      size="xs"
      className="mr-1"
      value={mode}
      onValueChange={onChange}
      options={(["run", "source"] as const).map((value) => ({
        value,
        label: t(`desktop.preview.${value}`),
      }))}
    />
  );
}

interface MoreActionsProps {
  readonly menu: readonly PopupMenuItem[];
  readonly onChoose: (id: string) => void;
}

/** The system's own menu: it may lie over a file's view. */
function MoreActions({ menu, onChoose }: MoreActionsProps) {
  const { t } = useI18n();
  // True from the click until the menu has been answered. It marks the button as expanded, holds
  // back the tooltip and prevents a second menu.
  const [open, setOpen] = useState(false);
  const label = t("desktop.preview.more_actions");
  // Asks the shell for the menu and waits for the choice. An answer without an id, as when there
  // is no shell, calls nothing.
  const show = async (button: HTMLElement) => {
    if (open) return;
    const { left, bottom } = button.getBoundingClientRect();
    setOpen(true);
    try {
      // The menu starts at the button's left edge, 4 pixels below it, in whole pixels: left 310.4
      // and bottom 40 give x 310 and y 44.
      const request = { items: menu, x: Math.round(left), y: Math.round(bottom + 4) };
      const chosen = await window.orvane?.popupMenu(request);
      if (chosen) onChoose(chosen);
    } finally {
      // Also runs when the request or the chosen action throws. If open stayed true, the check at
      // the top would refuse each later click.
      setOpen(false);
    }
  };
  return (
    <TooltipHint content={label} disabled={open}>
      <button
        type="button"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={({ currentTarget }) => void show(currentTarget)}
        className={`${headerButton} aria-expanded:bg-accent`}
      >
        <Ellipsis />
      </button>
    </TooltipHint>
  );
}
