// An invitation may come with the sign-in. The code is checked when the typing
// rests; an answer to an older code changes nothing.

import { type Invitation, readInvitation } from "@orvane/protocol/invitation";
import type { InviteRefusal } from "@orvane/protocol/records/members";
import { Check, ChevronDown } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { Input } from "../../design/input.tsx";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";

const INVITE_CHECK_DELAY_MS = 400;
const CODE_LENGTH = 32;

/** A link stays whole, also while somebody types it: it names the service of the code. */
function codeFrom(text: string): string {
  return /^\s*https?:/i.test(text) ? text.trim() : text.slice(0, CODE_LENGTH);
}

interface Checked {
  readonly status: Status;
  /** Whose account it opens. */
  readonly signsIn?: string | undefined;
}

type Status = "idle" | "checking" | "valid" | "invalid" | Exclude<InviteRefusal, "unknown">;

function useInviteCheck(
  code: string,
  edited: boolean,
  keep: InviteCodeEntryProps["onKeep"],
): Checked {
  // What can't be told leaves the field as it is.
  const { execute: check } = useCoreCommand("auth.checkInviteCode", { shownHere: true });
  const [checked, setChecked] = useState<Checked & { readonly code: string }>();
  const latest = useRef(code);
  const isEdited = useRef(edited);
  isEdited.current = edited;

  useEffect(() => {
    const wanted = code.trim();
    latest.current = wanted;
    const store = (value: string | null) => {
      if (isEdited.current) keep(value);
    };
    const invitation = readInvitation(wanted);
    store(invitation ? wanted : null);
    if (!invitation || isHandedOver(invitation, isEdited.current)) return undefined;
    const timer = setTimeout(async () => {
      const result = await check({ code: wanted });
      if (latest.current !== wanted) return;
      const {
        valid,
        refusal = "unknown",
        signs_in: signsIn,
      } = result.ok ? result.data : { valid: null };
      if (valid === false) store(null);
      const refused = refusal === "unknown" ? "invalid" : refusal;
      const status = valid === null ? "idle" : valid ? "valid" : refused;
      setChecked({ code: wanted, status, signsIn });
    }, INVITE_CHECK_DELAY_MS);
    return () => clearTimeout(timer);
  }, [keep, check, code]);
  // No letter sets a state of its own: typed quickly, they would pass for an endless loop.
  const invitation = readInvitation(code);
  if (!invitation) return { status: code.trim() === "" ? "idle" : "invalid" };
  if (isHandedOver(invitation, edited)) return { status: "idle" };
  return checked?.code === code.trim() ? checked : { status: "checking" };
}

/** Anybody can have a link opened. Its service hears of that once the person goes there. */
const isHandedOver = ({ origin }: Invitation, edited: boolean) => origin !== undefined && !edited;

interface InviteCodeEntryProps {
  readonly code: string;
  readonly onChange: (code: string) => void;
  /** Holds a typed code ready for the sign-in, or none where it can't be one. Stays the same function. */
  readonly onKeep: (code: string | null) => void;
  /** Shows the field until the person hides it. */
  readonly open?: boolean;
}

export function InviteCodeEntry({ code, onChange, onKeep, open = false }: InviteCodeEntryProps) {
  const { t } = useI18n();
  const [startedExpanded] = useState(() => readInvitation(code) !== undefined);
  const [wanted, setWanted] = useState<boolean>();
  const expanded = wanted ?? (startedExpanded || open);
  const [edited, setEdited] = useState(false);
  const { status, signsIn } = useInviteCheck(code, edited, onKeep);
  return (
    <div className="mt-4">
      <button
        type="button"
        aria-expanded={expanded}
        aria-controls="invite-entry"
        onClick={() => setWanted(!expanded)}
        className="flex items-center gap-1 rounded text-muted-foreground text-ui hover:text-foreground"
      >
        {t("common.sign.invite_toggle")}
        <ChevronDown
          className={mergeClassNames("size-4 transition-transform", expanded && "rotate-180")}
        />
      </button>
      {expanded && (
        <div id="invite-entry" className="mt-3">
          <Input
            autoFocus={code === ""}
            value={code}
            onChange={(event) => {
              setEdited(true);
              onChange(codeFrom(event.currentTarget.value));
            }}
            placeholder={t("common.sign.invite_placeholder")}
            aria-label={t("common.sign.invite_placeholder")}
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
          />
          <div aria-live="polite" className="mt-2 flex min-h-5 items-center gap-1.5 text-xs">
            {status === "checking" && <Spinner size={12} />}
            {signsIn && t("desktop.sign.signs_in", { email: signsIn })}
            {status === "valid" && !signsIn && (
              <span className="flex items-center gap-1 text-success">
                <Check className="size-3.5" /> {t("common.sign.invite_valid")}
              </span>
            )}
            {status !== "idle" && status !== "checking" && status !== "valid" && (
              <span className="text-destructive">
                {t(
                  status === "invalid" ? "common.sign.invite_invalid" : `desktop.invite.${status}`,
                )}
              </span>
            )}
          </div>
        </div>
      )}
    </div>
  );
}
