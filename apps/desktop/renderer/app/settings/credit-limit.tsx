// What a member has used of the workspace's credits, and how much they may.

import type { BillingMemberRow } from "@orvane/protocol/records/billing";
import { Pencil } from "lucide-react";
import { useId, useState } from "react";
import { areWholeCredits, formatCredits, readAmount } from "../../data/billing.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import {
  Dialog,
  DialogContent,
  DialogFooter,
  DialogHeader,
  useBusy,
  useUnsaved,
} from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { IconButton } from "../../design/icon-button.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { NumberField } from "../../design/number-field.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * A null limit is never reached, while equality already counts, so a limit of "0" is reached
 * before anything is used. Both sides go through readAmount because the rows hold amounts as
 * strings, and compared as text "9" would come after "10".
 */
export function isLimitReached({ used, limit }: BillingMemberRow): boolean {
  return limit !== null && readAmount(used) >= readAmount(limit);
}

interface CreditLimitCellProps {
  readonly row: BillingMemberRow | undefined;
  readonly canEdit: boolean;
  readonly onEdit: (row: BillingMemberRow) => void;
}

export function CreditLimitCell({ row, canEdit, onEdit }: CreditLimitCellProps) {
  const { t, locale } = useI18n();
  if (!row) return null;
  const { used, limit, role } = row;
  // Only plain members are shown a limit, an edit button or the warning colour. For other roles
  // the cell is just the used figure, even if the row carries a limit.
  const hasLimits = role === "member";
  // Null and "0" are opposite ends: no limit at all against nothing allowed. The raw string is
  // tested before formatting, so the two get words of their own and only other limits are shown as
  // a figure.
  const limitText =
    limit === null
      ? t("workspace.credit_limit_none")
      : limit === "0"
        ? t("workspace.credit_limit_paused")
        : formatCredits(limit, locale);
  return (
    <span className="flex items-center gap-1 tabular-nums">
      <span
        className={mergeClassNames(hasLimits && isLimitReached(row) && "font-medium text-warning")}
      >
        {formatCredits(used, locale, "up")}
      </span>
      {hasLimits && <span className="text-muted-foreground">/ {limitText}</span>}
      {hasLimits && canEdit && (
        <IconButton
          label={t("workspace.credit_limit_edit")}
          title={t("workspace.credit_limit_edit")}
          onClick={() => onEdit(row)}
        >
          <Pencil />
        </IconButton>
      )}
    </span>
  );
}

interface CreditLimitDialogProps {
  /**
   * Null keeps the dialog closed and LimitForm unmounted. Pass null between two members, since the
   * form reads the limit into its state only when it mounts.
   */
  readonly member: BillingMemberRow | null;
  readonly periodEnd: string;
  readonly onOpenChange: (open: boolean) => void;
}

export function CreditLimitDialog({ member, periodEnd, onOpenChange }: CreditLimitDialogProps) {
  return (
    <Dialog open={member !== null} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-md">
        {member && (
          <LimitForm member={member} periodEnd={periodEnd} onClose={() => onOpenChange(false)} />
        )}
      </DialogContent>
    </Dialog>
  );
}

interface LimitFormProps {
  readonly member: BillingMemberRow;
  readonly periodEnd: string;
  readonly onClose: () => void;
}

function LimitForm({ member, periodEnd, onClose }: LimitFormProps) {
  const { t, locale, formatDateTime } = useI18n();
  const toast = useToast();
  const fieldId = useId();
  const workspaceId = useWorkspaceId();
  const { execute, pending } = useCoreCommand(
    "PATCH /api/app/billing/members/{userId}",
    t("workspace.credit_limit_failed"),
  );
  useBusy(pending);
  // This follows the member on every render, while the switch below takes it only as its starting
  // position. The two are compared to tell whether the switch has been moved.
  const hadLimit = member.limit !== null;
  const [isLimited, setIsLimited] = useState(hadLimit);
  // Limits arrive in millionths of a credit and are edited in whole ones: "25000000" becomes "25".
  // The bigint division drops any fraction, so "2500000" shows as "2". Without a limit the field
  // starts empty.
  const [amount, setAmount] = useState(
    member.limit === null ? "" : String(readAmount(member.limit) / 1_000_000n),
  );
  // State without a setter keeps the amount the form opened with, even if the member's row is
  // refreshed meanwhile. Typing the first amount back therefore counts as no change.
  const [amountBefore] = useState(amount);
  useUnsaved(amount !== amountBefore || isLimited !== hadLimit);
  const text = amount.trim();
  const isValid = areWholeCredits(text);
  // The amount matters only while the switch is on. A wrong number left in the hidden field does
  // not stop the limit from being taken off.
  const canSave = !pending && (!isLimited || isValid);
  const save = async () => {
    // The Enter key calls this directly and passes by the disabled button, so the same condition
    // has to be asked again here. It also stops a second request while one is pending.
    if (!canSave) return;
    // The request takes whole credits, unlike the millionths in member.limit: "25" is sent as 25,
    // not 25000000. Null, not zero, is what takes the limit away.
    const body = { monthly_budget_credits: isLimited ? Number(text) : null };
    // After a failure the form stays open with what was typed, and neither the success toast nor
    // onClose is reached.
    if (!(await execute({ userId: member.user_id, workspaceId, body })).ok) return;
    toast.success(t("workspace.credit_limit_saved"));
    onClose();
  };
  // An empty field is not called wrong, so turning the switch on for someone without a limit does
  // not open with an error. Whether it can be saved is still up to areWholeCredits.
  const isWrong = text !== "" && !isValid;
  return (
    <>
      <DialogHeader
        title={t("workspace.credit_limit_title", { name: member.name })}
        description={t("workspace.credit_limit_description", {
          used: formatCredits(member.used, locale, "up"),
          date: formatDateTime(periodEnd, { dateStyle: "medium" }),
        })}
      />
      <div className="flex items-center justify-between">
        {t("workspace.credit_limit_toggle")}
        <ToggleSwitch
          aria-label={t("workspace.credit_limit_toggle")}
          checked={isLimited}
          disabled={pending}
          onCheckedChange={setIsLimited}
        />
      </div>
      {isLimited ? (
        <Field
          label={t("workspace.credit_limit_label")}
          htmlFor={fieldId}
          hint={t("workspace.credit_limit_hint")}
          problem={isWrong ? t("workspace.credit_limit_invalid") : undefined}
        >
          <NumberField
            id={fieldId}
            min={0}
            value={amount}
            aria-invalid={isWrong || undefined}
            aria-describedby={isWrong ? `${fieldId}-problem` : undefined}
            onValueChange={setAmount}
            onKeyDown={(event) => {
              // While an input method is composing, Enter confirms its text and must not save the
              // form.
              if (event.key === "Enter" && !isComposingEvent(event.nativeEvent)) void save();
            }}
          />
        </Field>
      ) : (
        <p className="text-muted-foreground text-xs">{t("workspace.credit_limit_off_hint")}</p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={pending} onClick={onClose}>
          {t("workspace.cancel")}
        </Button>
        <Button loading={pending} disabled={!canSave && !pending} onClick={() => void save()}>
          {t("workspace.save")}
        </Button>
      </DialogFooter>
    </>
  );
}
