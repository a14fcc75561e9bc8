/*
 * Short messages that come up over the page and go by themselves. The provider keeps the list and
 * a timer for each message, and passes failures reported through the data layer on as danger
 * toasts. Components push through a small set of functions by tone, and the toaster draws the
 * list. It also tells the provider when pointer or focus is on the messages, and those whose time
 * runs out meanwhile wait until they are released.
 */
import { Check, CircleAlert, Info, X } from "lucide-react";
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { FailureNoticeProvider } from "../data/failures.ts";
import { useLatest } from "../data/latest.ts";
import { useSame } from "../data/merge.ts";
import { useI18n } from "../i18n/provider.tsx";
import { mergeClassNames } from "./class-names.ts";
import { IconButton } from "./icon-button.tsx";

export interface ToastRequest {
  readonly title: string;
  readonly description?: string;
  readonly tone?: "success" | "warning" | "neutral" | "danger";
}

interface Toast extends ToastRequest {
  readonly id: string;
}

interface ToastValue {
  readonly toasts: readonly Toast[];
  readonly pushToast: (toast: ToastRequest) => string;
  readonly dismissToast: (id: string) => void;
  /** While somebody points at them, none goes by itself. */
  readonly hold: (isHeld: boolean) => void;
}

const SHOWN_MS = 3500;
/** What went wrong is a sentence to read, and perhaps to act on. */
const FAILURE_SHOWN_MS = 10_000;
/**
 * The most that are shown at once; a further one pushes out the oldest, even while they are held.
 */
const MOST = 4;

const ToastContext = createContext<ToastValue>({
  toasts: [],
  pushToast: () => "",
  dismissToast: () => undefined,
  hold: () => undefined,
});

export function ToastProvider({ children }: { readonly children: ReactNode }) {
  const [toasts, setToasts] = useState<readonly Toast[]>([]);
  const dismissToast = useLatest((id: string) =>
    setToasts((shown) => shown.filter((toast) => toast.id !== id)),
  );
  const isHeld = useRef(false);
  // Toasts whose time ran out while they were held. They are refs, as a change here needs no new
  // render.
  const overdue = useRef(new Set<string>());
  // Letting go dismisses at once what is overdue. The others keep their running timers: held at 1
  // second and released at 3, a neutral toast still goes at 3.5.
  const hold = useLatest((held: boolean) => {
    isHeld.current = held;
    if (held) return;
    for (const id of overdue.current) dismissToast(id);
    overdue.current.clear();
  });
  const pushToast = useLatest((toast: ToastRequest) => {
    const id = `toast-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`;
    // The same message again is shown once, for longer.
    const isOther = ({ title, description }: Toast) =>
      title !== toast.title || description !== toast.description;
    // `slice(1 - MOST)` is `slice(-3)`: the last three stay and the new one makes four. A repeated
    // message is removed from its old place and comes back last with a new id, so the timer of the
    // first finds nothing to dismiss. Tone isn't compared, so the new one's tone replaces the old.
    setToasts((shown) => [...shown.filter(isOther).slice(1 - MOST), { ...toast, id }]);
    // Whether they are held is asked when the time is up, not when the toast is pushed. The timer
    // isn't cleared if somebody closes the toast earlier; dismissing an id that is gone changes
    // nothing.
    const end = () => (isHeld.current ? overdue.current.add(id) : dismissToast(id));
    setTimeout(end, toast.tone === "danger" ? FAILURE_SHOWN_MS : SHOWN_MS);
    return id;
  });
  const value = useSame({ toasts, pushToast, dismissToast, hold });
  const tellFailure = useLatest((title: string) => void pushToast({ title, tone: "danger" }));
  return (
    <ToastContext value={value}>
      <FailureNoticeProvider value={tellFailure}>{children}</FailureNoticeProvider>
    </ToastContext>
  );
}

export function useToastContext(): ToastValue {
  return useContext(ToastContext);
}

/**
 * The object stays the same as long as `pushToast` does, so effects may depend on it.
 */
export function useToast() {
  const { pushToast } = useToastContext();
  return useMemo(
    () => ({
      success: (title: string) => pushToast({ title, tone: "success" }),
      warning: (title: string, more?: { readonly description?: string }) =>
        pushToast({ title, tone: "warning", ...more }),
      message: (title: string) => pushToast({ title, tone: "neutral" }),
      error: (title: string, more?: { readonly description?: string }) =>
        pushToast({ title, tone: "danger", ...more }),
    }),
    [pushToast],
  );
}

const icons = {
  success: <Check className="text-success" />,
  warning: <CircleAlert className="text-warning" />,
  danger: <CircleAlert className="text-destructive" />,
  neutral: <Info className="text-muted-foreground" />,
};

export function Toaster({ className }: { readonly className?: string }) {
  const { t } = useI18n();
  const { toasts, dismissToast, hold } = useToastContext();
  // The last one may go under the pointer, which then leaves nothing.
  const isEmpty = toasts.length === 0;
  // An element that is removed under the pointer may send no leave event. Without this the hold
  // would last, and later toasts would pile up in `overdue` instead of going.
  useEffect(() => {
    if (isEmpty) hold(false);
  }, [isEmpty, hold]);
  // Pointer and focus both hold, so the end of one has to ask for the other. Focus that moves from
  // one close button to the next stays inside and keeps the hold; when it leaves the page,
  // `relatedTarget` is null and only hovering counts.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pointing at them only gives more time
    <div
      aria-live="polite"
      onPointerEnter={() => hold(true)}
      onPointerLeave={({ currentTarget }) => hold(currentTarget.matches(":focus-within"))}
      onFocus={() => hold(true)}
      onBlur={({ currentTarget, relatedTarget }) =>
        hold(currentTarget.contains(relatedTarget) || currentTarget.matches(":hover"))
      }
      className={mergeClassNames(
        // Toasts stand above the composer, whose button people press again.
        "fixed right-4 bottom-[anchor(--composer_top,0px)] z-60 mb-4 flex flex-col gap-2",
        className,
      )}
    >
      {toasts.map(({ id, title, description, tone = "neutral" }) => (
        <div
          key={id}
          className="flex min-w-60 max-w-90 animate-appear items-start gap-2.5 rounded-xl bg-popover p-3 shadow-float ring-1 ring-border [&>svg]:mt-px [&>svg]:size-4 [&>svg]:shrink-0"
        >
          {icons[tone]}
          <div className="min-w-0 grow">
            <div className="font-medium">{title}</div>
            {description && (
              <div className="mt-0.5 text-muted-foreground text-xs">{description}</div>
            )}
          </div>
          <IconButton
            className="-my-1 -mr-1"
            label={t("common.components.close")}
            onClick={() => dismissToast(id)}
          >
            <X />
          </IconButton>
        </div>
      ))}
    </div>
  );
}
