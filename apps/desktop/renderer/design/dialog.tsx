/*
 * Wraps the kit's dialog so that a request to close it can be refused, put to the person as a
 * question, or passed on. Content inside signs itself into two sets that the dialog hands down by
 * context, one for unsaved input and one for running work. Both sets are changed in place and read
 * when a close is requested, so signing in causes no render by itself. For a dialog whose parent
 * holds `open`, a third context carries the function that decides where the focus goes afterwards
 * down to the popup.
 */
import { Dialog as Kit } from "@base-ui/react/dialog";
import { type LucideIcon, X } from "lucide-react";
import {
  type ComponentProps,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useState,
} from "react";
import { useLatest } from "../data/latest.ts";
import { useObjection } from "../data/objection.ts";
import { useComponentText, useI18n } from "../i18n/provider.tsx";
import { Button } from "./button.tsx";
import { type KitProps, mergeClassNames } from "./class-names.ts";
import { useDialogFocusReturn } from "./dialog-focus.ts";
import { InsideFloating, usePortalPlace } from "./portal-place.ts";

interface DialogProps extends Omit<Kit.Root.Props, "children"> {
  readonly children?: ReactNode;
}

/** What is written inside and not saved, as the ways to throw it away. */
const UnsavedContext = createContext<Set<() => void>>(new Set());

const nothingKept = () => undefined;

/**
 * While something is unsaved, a key or a click that closes the dialog around it asks first.
 * What is kept beyond the dialog is forgotten when the person says so.
 */
export function useUnsaved(isUnsaved: boolean, forget: () => void = nothingKept): void {
  // Outside a Dialog this is the default set, which no Dialog reads, so signing in there holds
  // nothing open.
  const unsaved = useContext(UnsavedContext);
  const latest = useLatest(forget);
  useObjection(isUnsaved);
  useEffect(() => {
    if (!isUnsaved) return undefined;
    // A new function for each registration keeps the entries apart: two fields that both leave
    // `forget` out still count as two, and one being saved doesn't remove the other.
    const discard = () => latest();
    unsaved.add(discard);
    return () => void unsaved.delete(discard);
  }, [isUnsaved, unsaved, latest]);
}

/**
 * The nearest Dialog supplies the set, so work in a nested dialog doesn't hold the outer one.
 */
const BusyContext = createContext<Set<object>>(new Set());

/** While something is on its way, the dialog around it stays. */
export function useBusy(isBusy: boolean): void {
  const work = useContext(BusyContext);
  useEffect(() => {
    if (!isBusy) return undefined;
    // The object serves only as an identity. With two pieces of work the size goes 2, 1, 0, and
    // the dialog can be closed again only at 0.
    const own = {};
    work.add(own);
    return () => void work.delete(own);
  }, [isBusy, work]);
}

const FinalFocusContext = createContext<Kit.Popup.Props["finalFocus"]>(undefined);

/** How often the dialog has opened. */
const OpeningContext = createContext(0);

/**
 * Counts while rendering, so the new number is there before the children render. Closed, open,
 * closed, open gives 0, 1, 1, 2: closing keeps the number, so content that fades away isn't
 * remounted, and opening again changes it. Without an `open` prop it stays 0.
 */
function useOpenings(open: boolean | undefined): number {
  const [{ count, wasOpen }, setLast] = useState({ count: 0, wasOpen: open });
  if (open !== wasOpen) setLast({ count: open ? count + 1 : count, wasOpen: open });
  return count;
}

export function Dialog({ onOpenChange, children, ...props }: DialogProps) {
  // An absent `open` counts as closed here, so the hook never notes or moves the focus for a
  // dialog that keeps its own state.
  const finalFocus = useDialogFocusReturn(props.open === true);
  const openings = useOpenings(props.open);
  const [unsaved] = useState(() => new Set<() => void>());
  const [work] = useState(() => new Set<object>());
  const [close, setClose] = useState<() => void>();
  // The question goes with its dialog, however that ends.
  if (props.open === false && close) setClose(undefined);
  const change = (open: boolean, details: Kit.Root.ChangeEventDetails) => {
    // Work comes before everything else: even a deliberate "Cancel" is refused while some is
    // running, and no question is asked. A parent that sets `open` to false itself doesn't pass
    // through here.
    if (!open && work.size > 0) return details.cancel();
    if (open || unsaved.size === 0 || !isStray(details)) return onOpenChange?.(open, details);
    details.cancel();
    // The outer arrow is needed because React calls a function given to a setter and stores its
    // result. The inner one is what gets stored, and it runs only once the person agrees: first
    // each entry is discarded, then the parent hears of the close.
    return setClose(() => () => {
      for (const discard of unsaved) discard();
      onOpenChange?.(false, details);
    });
  };
  return (
    <Kit.Root onOpenChange={change} {...props}>
      <UnsavedContext value={unsaved}>
        {/* A dialog that a button of its own opens goes back to that by itself. */}
        <FinalFocusContext value={props.open === undefined ? undefined : finalFocus}>
          <BusyContext value={work}>
            <OpeningContext value={openings}>{children}</OpeningContext>
          </BusyContext>
        </FinalFocusContext>
        <DiscardQuestion onDiscard={close} onKeep={() => setClose(undefined)} />
      </UnsavedContext>
    </Kit.Root>
  );
}

/** "Cancel" says what it does; Escape, the cross and a click beside the dialog may be meant otherwise. */
function isStray({ reason, event }: Kit.Root.ChangeEventDetails): boolean {
  // The target may be the drawing inside the button, hence the search upwards. Only the cross in
  // DialogContent is given this slot here; the footer's close button has none, so pressing it
  // closes without a question.
  const isCross =
    event.target instanceof Element && event.target.closest("[data-slot=dialog-close]") !== null;
  return reason === "escape-key" || reason === "outside-press" || isCross;
}

/**
 * `onDiscard` is also the open state: the question shows exactly while there is something to run.
 */
interface DiscardQuestionProps {
  readonly onDiscard: (() => void) | undefined;
  readonly onKeep: () => void;
}

/**
 * Built on the kit's root and not on Dialog, so it never asks about itself. Any request to close
 * it, such as Escape, counts as keeping what was written.
 */
function DiscardQuestion({ onDiscard, onKeep }: DiscardQuestionProps) {
  const { t } = useI18n();
  const finalFocus = useDialogFocusReturn(onDiscard !== undefined);
  return (
    <Kit.Root open={onDiscard !== undefined} onOpenChange={onKeep}>
      <DialogContent showCloseButton={false} finalFocus={finalFocus} className="sm:max-w-sm">
        <DialogHeader
          className="pr-0"
          title={t("desktop.unsaved.title")}
          description={t("desktop.unsaved.body")}
        />
        <DialogFooter>
          <Button
            variant="destructive"
            onClick={() => {
              // Clearing the stored function first takes the question away. `onDiscard` still
              // holds the one from this render, so it can run afterwards.
              onKeep();
              onDiscard?.();
            }}
          >
            {t("desktop.unsaved.discard")}
          </Button>
          <Button autoFocus onClick={onKeep}>
            {t("desktop.unsaved.keep")}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Kit.Root>
  );
}

export const DialogTrigger = Kit.Trigger;
/**
 * Has no `dialog-close` slot of its own, so a press on it is taken as deliberate and unsaved input
 * isn't asked about.
 */
export const DialogClose = Kit.Close;

interface DialogContentProps extends KitProps<typeof Kit.Popup> {
  readonly showCloseButton?: boolean;
  readonly children?: ReactNode;
}

/**
 * Further props are spread last on the popup, so a `finalFocus` given here wins over the one from
 * the context. DiscardQuestion relies on that, since it stands outside the provider of its dialog.
 */
export function DialogContent({
  showCloseButton = true,
  className,
  children,
  ...props
}: DialogContentProps) {
  const text = useComponentText();
  const place = usePortalPlace();
  const finalFocus = useContext(FinalFocusContext);
  const openings = useContext(OpeningContext);
  return (
    <Kit.Portal {...place}>
      {/* A click while it still fades away is meant for what is behind it. */}
      <Kit.Backdrop
        data-slot="dialog-overlay"
        forceRender
        className="fixed inset-0 z-50 data-closed:pointer-events-none bg-black/35 transition-opacity duration-100 data-ending-style:opacity-0 data-starting-style:opacity-0"
      />
      <Kit.Popup
        data-slot="dialog-content"
        finalFocus={finalFocus}
        className={mergeClassNames(
          "fixed top-1/2 left-1/2 z-50 flex max-h-[calc(100vh-2rem)] w-[calc(100vw-2rem)] -translate-x-1/2 -translate-y-1/2 flex-col gap-4 overflow-auto rounded-2xl bg-popover p-5 text-foreground shadow-float outline-none ring-1 ring-border data-closed:pointer-events-none data-nested-dialog-open:scale-98 sm:max-w-lg transition-[opacity,scale] duration-100 data-ending-style:scale-98 data-starting-style:scale-98 data-ending-style:opacity-0 data-starting-style:opacity-0",
          className,
        )}
        {...props}
      >
        {/* One that opens again while it still fades holds nothing of the last time. */}
        <InsideFloating key={openings} value={true}>
          {children}
        </InsideFloating>
        {showCloseButton && (
          <Kit.Close
            data-slot="dialog-close"
            aria-label={text("close")}
            render={<Button variant="ghost" size="icon-sm" className="absolute top-3 right-3" />}
          >
            <X />
          </Kit.Close>
        )}
      </Kit.Popup>
    </Kit.Portal>
  );
}

/**
 * The native `title` is a plain string shown as a tooltip. It is left out so that the name can
 * take any node as the heading.
 */
interface DialogHeaderProps extends Omit<ComponentProps<"div">, "title"> {
  readonly icon?: LucideIcon;
  readonly title?: ReactNode;
  readonly description?: ReactNode;
}

/**
 * The padding on the right keeps the heading clear of the cross; a dialog without one can take it
 * back with `pr-0`. The icon is drawn inside the title, so without a title it doesn't show.
 */
export function DialogHeader({
  icon: Icon,
  title,
  description,
  className,
  children,
  ...props
}: DialogHeaderProps) {
  return (
    <div
      data-slot="dialog-header"
      className={mergeClassNames("flex flex-col gap-2 pr-8", className)}
      {...props}
    >
      {title && (
        <DialogTitle className={Icon && "flex items-center gap-2"}>
          {Icon && <Icon className="size-4.5 text-muted-foreground" />}
          {title}
        </DialogTitle>
      )}
      {description && <DialogDescription>{description}</DialogDescription>}
      {children}
    </div>
  );
}

interface DialogFooterProps extends ComponentProps<"div"> {
  readonly showCloseButton?: boolean;
}

/**
 * The negative margins undo the popup's padding, so the bar reaches its edges. A change to `p-5`
 * there has to be followed here.
 */
export function DialogFooter({
  showCloseButton = false,
  className,
  children,
  ...props
}: DialogFooterProps) {
  const text = useComponentText();
  return (
    <div
      data-slot="dialog-footer"
      className={mergeClassNames(
        // However much there is above them, the buttons stay in sight.
        "sticky -bottom-5.5 z-10 -mx-5 -mb-5 flex shrink-0 flex-wrap justify-end gap-2 border-t bg-[color-mix(in_oklab,var(--color-muted)_50%,var(--color-popover))] px-5 py-3",
        className,
      )}
      {...props}
    >
      {children}
      {showCloseButton && (
        <Kit.Close render={<Button variant="outline" />}>{text("close")}</Kit.Close>
      )}
    </div>
  );
}

/**
 * The kit names the popup for screen readers by this element, so a plain heading in its place
 * would leave the dialog unnamed.
 */
export function DialogTitle({ className, ...props }: KitProps<typeof Kit.Title>) {
  return (
    <Kit.Title
      data-slot="dialog-title"
      className={mergeClassNames("font-semibold text-base leading-none", className)}
      {...props}
    />
  );
}

export function DialogDescription({ className, ...props }: KitProps<typeof Kit.Description>) {
  return (
    <Kit.Description
      data-slot="dialog-description"
      className={mergeClassNames("text-muted-foreground text-ui [&_a]:underline", className)}
      {...props}
    />
  );
}
