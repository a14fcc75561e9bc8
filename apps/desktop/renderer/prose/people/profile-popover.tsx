/*
 * Holds what the cards of agents and people share: a popover around a given trigger, and the
 * layout of the card inside it. Both are driven from outside. The caller keeps the open state, and
 * closes the card itself when an action is taken.
 */
import { ChevronRight, MessageSquare } from "lucide-react";
import { type ReactElement, type ReactNode, useRef } from "react";
import { Button } from "../../design/button.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../design/popover.tsx";
import { useI18n } from "../../i18n/provider.tsx";

interface ProfilePopoverProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** Takes the popover's behaviour. */
  readonly trigger: ReactElement;
  readonly className?: string;
  readonly children: ReactNode;
}

export function ProfilePopover({
  open,
  onOpenChange,
  trigger,
  className,
  children,
}: ProfilePopoverProps) {
  // From the trigger's element the way leads up to the message list around it. Outside of such a
  // list nothing is found, and the focus isn't moved here.
  const face = useRef<HTMLButtonElement>(null);
  return (
    <Popover
      open={open}
      onOpenChange={(next, { reason }) => {
        // The caller hears of each change, whatever its reason; only Escape also moves the focus.
        onOpenChange(next);
        // Out of a message's parts, Escape leads to the message.
        if (reason === "escape-key")
          face.current?.closest<HTMLElement>("[data-message-list]")?.focus();
      }}
    >
      <PopoverTrigger ref={face} render={trigger} {...(className && { className })} />
      <PopoverContent
        side="bottom"
        align="start"
        sideOffset={8}
        className="w-80 max-w-[calc(100vw-24px)] gap-0 p-0"
      >
        {children}
      </PopoverContent>
    </Popover>
  );
}

interface ProfileCardLayoutProps {
  readonly header: ReactNode;
  readonly body: ReactNode;
  readonly onMessage?: (() => void) | undefined;
  readonly onOpenProfile?: (() => void) | undefined;
}

/**
 * A callback that is missing takes its button with it. With onOpenProfile the whole header is a
 * button besides the row at the bottom, so a header must hold no buttons or links of its own. Both
 * forms of the header share their classes and look alike.
 */
export function ProfileCardLayout({
  header,
  body,
  onMessage,
  onOpenProfile,
}: ProfileCardLayoutProps) {
  const { t } = useI18n();
  const row = "flex w-full items-center gap-3 text-left";
  return (
    <>
      <div className="flex flex-col gap-3 p-4">
        {onOpenProfile ? (
          <button type="button" onClick={onOpenProfile} className={row}>
            {header}
          </button>
        ) : (
          <div className={row}>{header}</div>
        )}
        {body}
        {onMessage && (
          <Button variant="secondary" size="sm" className="w-full" onClick={onMessage}>
            <MessageSquare /> {t("settings.agents.profile_start_thread")}
          </Button>
        )}
      </div>
      {onOpenProfile && (
        <button
          type="button"
          onClick={onOpenProfile}
          className="flex h-9 w-full items-center justify-between rounded-b-xl border-t px-4 text-muted-foreground text-ui -outline-offset-2 hover:bg-muted/60"
        >
          {t("settings.agents.preview_open_member_profile")}
          <ChevronRight className="size-4" />
        </button>
      )}
    </>
  );
}
