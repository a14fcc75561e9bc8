// The way through the browser, with an invitation or without one.

import { readInvitation } from "@orvane/protocol/invitation";
import type { JoinedPlace } from "@orvane/protocol/records/members";
import { SERVICE_ORIGIN } from "@orvane/protocol/service";
import { Globe } from "lucide-react";
import { type FormEvent, useCallback, useEffect, useEffectEvent, useRef, useState } from "react";
import { useCoreCalls, useCoreCommand } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { InviteCodeEntry } from "./invite-code.tsx";

interface SignInStepsProps {
  readonly pendingInviteCode: string | null;
  /** Shows the field for the invitation from the start. */
  readonly invited?: boolean;
  /** Others lead into accounts that were here before. */
  readonly isLast?: boolean;
  /** An account that was there already joined by itself. */
  readonly onJoined?: (place: JoinedPlace) => void;
}

export function SignInSteps({
  pendingInviteCode,
  invited = false,
  isLast = false,
  onJoined,
}: SignInStepsProps) {
  const { t } = useI18n();
  const [code, setCode] = useState(pendingInviteCode ?? "");
  const [hasLink, setHasLink] = useState(false);
  /** Where the browser was sent. */
  const [address, setAddress] = useState<string>();
  const takeCode = (next: string) => {
    setCode(next);
    // What waits in the browser knows the code from before.
    if (next !== code) setAddress(undefined);
  };
  const core = useCoreCalls();
  /** What was typed comes back from the core, when more may have been typed since. */
  const typed = useRef<(string | null)[]>([]);
  const keepTyped = useCallback(
    (next: string | null) => {
      typed.current.push(next);
      void core.command("auth.setPendingInviteCode", { code: next });
    },
    [core],
  );
  const takePending = useEffectEvent((pending: string | null) => {
    const own = typed.current.indexOf(pending);
    typed.current.splice(0, own + 1);
    // The browser handed over a link while this shows.
    if (own < 0 && pending && pending !== code && readInvitation(pending)?.origin) {
      setHasLink(true);
      takeCode(pending);
    }
  });
  useEffect(() => takePending(pendingInviteCode), [pendingInviteCode]);
  const { execute, pending } = useCoreCommand("auth.startBrowserSignIn");

  const signIn = async () => {
    const inviteCode = readInvitation(code) ? code.trim() : null;
    const result = await execute({ origin: SERVICE_ORIGIN, inviteCode });
    if (!result.ok) return;
    setAddress(result.data.address);
    if (result.data.joined) onJoined?.(result.data.joined);
  };

  const submit = (event: FormEvent) => {
    event.preventDefault();
    void signIn();
  };

  return (
    <form className="contents" onSubmit={submit}>
      <Whose invitation={code} />
      {address ? (
        <Waiting address={address} pending={pending} onRetry={() => void signIn()} />
      ) : (
        <Button
          type="submit"
          variant={isLast ? "outline" : "default"}
          autoFocus={!invited && !isLast}
          size="lg"
          className="w-full"
          loading={pending}
        >
          {!pending && <Globe />}
          {t("desktop.sign.continue_browser")}
        </Button>
      )}
      <InviteCodeEntry
        code={code}
        open={invited || hasLink}
        onChange={takeCode}
        onKeep={keepTyped}
      />
    </form>
  );
}

/** A link comes from anybody, and what it says of itself is their word. */
function Whose({ invitation }: { readonly invitation: string }) {
  const { t } = useI18n();
  const origin = readInvitation(invitation)?.origin;
  if (origin === undefined || origin === SERVICE_ORIGIN) return null;
  // Long names break into lines: their end says whose they are.
  return (
    <p className="mb-3 wrap-anywhere rounded-lg bg-muted px-3 py-2 text-sm">
      {t("desktop.sign.whose_service", { host: new URL(origin).host })}
    </p>
  );
}

interface WaitingProps {
  readonly address: string;
  readonly pending: boolean;
  readonly onRetry: () => void;
}

/** Nothing tells whether a browser came up, so the way there by hand always shows. */
function Waiting({ address, pending, onRetry }: WaitingProps) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  return (
    <div role="status" className="rounded-xl border bg-muted/50 p-4">
      <p className="font-medium text-sm">{t("desktop.sign.waiting_title")}</p>
      <p className="mt-1 text-muted-foreground">{t("desktop.sign.waiting_body")}</p>
      <div className="mt-3 flex flex-wrap gap-2">
        <Button variant="outline" onClick={() => void copy(address, address)}>
          {t(copied ? "desktop.preview.copied" : "desktop.sign.copy_address")}
        </Button>
        <Button variant="outline" loading={pending} onClick={onRetry}>
          {t("desktop.sign.try_again")}
        </Button>
      </div>
    </div>
  );
}
