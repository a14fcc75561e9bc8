/*
 * Lets a member choose how many people may use an invite link, how long it lasts and which group
 * it leads to, then creates the invite and copies its link in one press. The choices live in the
 * form's state and become a request body on each render; no body means that they can't be sent
 * yet. An invite is kept for as long as the choices it was made from stand, so further presses
 * copy the same link. A changed choice drops it, and the next press creates another.
 */
import type { WorkspaceInvite } from "@orvane/protocol/records/members";
import { Check, Copy } from "lucide-react";
import { type ComponentProps, type ReactNode, useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useModalScreen } from "../../data/screens.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity, useWorkspaceRecord } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogFooter,
  DialogHeader,
  useBusy,
} from "../../design/dialog.tsx";
import { Input } from "../../design/input.tsx";
import { NumberField } from "../../design/number-field.tsx";
import { SelectField } from "../../design/select.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import {
  type InviteChoices,
  inviteRequestBody,
  MOST_PEOPLE,
  useCopyInviteLink,
  useInviteLinkBuilder,
} from "./invite-link.ts";

/**
 * The common shape of the group handed in by the opener and of those read from the API.
 */
interface GroupChoice {
  readonly id: string;
  readonly name: string;
}

interface InviteDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /**
   * Of these only "settings_members" changes the form: it leaves out the link that leads to the
   * member settings.
   */
  readonly location: "chat_list" | "members_directory" | "settings_members" | "group_settings";
  /**
   * Chosen from the start, and offered even when the fetched list lacks it.
   */
  readonly group?: GroupChoice;
}

/**
 * The workspace id is the form's key, so switching workspaces mounts a new form. Without it, the
 * choices, the group and an invite of the former workspace would stay on show in the next.
 */
export function InviteDialog({ open, onOpenChange, ...props }: InviteDialogProps) {
  const workspaceId = useWorkspaceId();
  useModalScreen("workspace_invites", open);
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-md">
        <InviteForm key={workspaceId} {...props} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}

interface InviteFormProps extends Pick<InviteDialogProps, "location" | "group"> {
  readonly onClose: () => void;
}

/**
 * Copying runs through copy, which calls create when there is no invite yet. Both rely on choose
 * to clear the invite as soon as it no longer fits the choices.
 */
function InviteForm({ location, group, onClose }: InviteFormProps) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const { openSettings } = useWorkbenchActions();
  const workspace = useWorkspaceRecord()?.name ?? "";
  // Being defined is what counts here, so an empty join_origin also brings up the local hint
  // before the warning.
  const isLocal = useWorkspaceIdentity()?.join_origin !== undefined;
  const { execute: send, pending: creating } = useCoreCommand(
    "POST /api/app/workspaces/{id}/invites",
    t("workspace.invite_failed"),
  );
  useBusy(creating);
  const linkOf = useInviteLinkBuilder();
  const copyLink = useCopyInviteLink();
  const groups = useOfferedGroups(group);
  // Read once, when the form mounts: a group prop that changes later doesn't move the choice. The
  // custom fields start empty, so picking "custom" gives no valid body until a number is typed.
  const [choices, setChoices] = useState<InviteChoices>({
    uses: "10",
    customUses: "",
    expiry: "24h",
    customAmount: "",
    customUnit: "hours",
    groupId: group?.id ?? "",
  });
  // Undefined until an invite has been created for the choices now on show. While it is set, its
  // link stands in a read-only field that selects itself on focus.
  const [invite, setInvite] = useState<WorkspaceInvite>();
  const [copied, setCopied] = useState(false);
  // Each control goes through here, because the invite carries the limits it was created with.
  // Setting the choices alone would leave a link on show whose terms differ from those in the
  // form.
  const choose = (change: Partial<InviteChoices>) => {
    setChoices({ ...choices, ...change });
    setInvite(undefined);
    setCopied(false);
  };
  // Null when a custom number is missing or out of range. The copy button is then disabled, unless
  // an invite is already there.
  const body = inviteRequestBody(choices);
  // Undefined when no group is chosen, which picks the warning that names only the workspace.
  const chosen = groups.find(({ id }) => id === choices.groupId);

  // Returns the invite besides storing it, since the state set here can't be read until the next
  // render and copy needs the invite at once. A failed request returns undefined and leaves the
  // state as it was.
  const create = async () => {
    if (!body) return undefined;
    const result = await send({ id: workspaceId, body });
    if (!result.ok) return undefined;
    setInvite(result.data.invite);
    return result.data.invite;
  };
  const copy = async () => {
    // An invite already created is used again, so pressing twice makes one invite, not two.
    const shared = invite ?? (await create());
    // Takes the outcome of the copying, so a refused copy doesn't show the button as done. The
    // invite stays set, and the next press tries the copying alone.
    if (shared) setCopied(await copyLink(shared, t("workspace.invite_copied")));
  };
  const warning = chosen
    ? t("workspace.invite_warning_group", { workspace, group: chosen.name })
    : t("workspace.invite_warning", { workspace });
  // Names the limits that are switched off. Unlimited uses with 24 hours gives ["uses"] and the
  // warning for that kind; with "never" as well there are two entries, and the kind becomes
  // "both". An empty list shows no warning.
  const openness = [
    choices.uses === "unlimited" && "uses",
    choices.expiry === "never" && "expiry",
  ].filter(Boolean);
  const count = (key: "people" | "hours" | "days", number: number) =>
    t(`workspace.invite_${key}`, { count: number });
  // The choices are inert while the request runs. Otherwise one could be changed before the answer
  // came, and the invite then stored would belong to the former choices.
  return (
    <>
      <DialogHeader
        title={t("workspace.invite_dialog_title")}
        description={
          isLocal ? `${t("desktop.invite.local_hint", { workspace })} ${warning}` : warning
        }
      />
      <div inert={creating} className="flex flex-col gap-3">
        <Choice
          label={t("workspace.invite_uses_label")}
          value={choices.uses}
          onValueChange={(uses) => choose({ uses })}
          options={[
            { value: "1", label: count("people", 1) },
            { value: "10", label: count("people", 10) },
            { value: "unlimited", label: t("workspace.invite_unlimited") },
            { value: "custom", label: t("workspace.invite_custom") },
          ]}
        >
          {choices.uses === "custom" && (
            <NumberField
              autoFocus
              min={1}
              max={MOST_PEOPLE}
              aria-label={t("workspace.invite_uses_label")}
              placeholder={t("workspace.invite_people_unit")}
              value={choices.customUses}
              onValueChange={(customUses) => choose({ customUses })}
              className="h-8 w-24"
            />
          )}
        </Choice>
        <Choice
          label={t("workspace.invite_expiry_label")}
          value={choices.expiry}
          onValueChange={(expiry) => choose({ expiry })}
          options={[
            { value: "24h", label: count("hours", 24) },
            { value: "7d", label: count("days", 7) },
            { value: "never", label: t("workspace.invite_never") },
            { value: "custom", label: t("workspace.invite_custom") },
          ]}
        >
          {choices.expiry === "custom" && (
            <>
              <NumberField
                autoFocus
                min={1}
                aria-label={t("workspace.invite_expiry_label")}
                value={choices.customAmount}
                onValueChange={(customAmount) => choose({ customAmount })}
                className="h-8 w-16"
              />
              <SelectField
                size="sm"
                aria-label={t("workspace.invite_expiry_label")}
                value={choices.customUnit}
                onValueChange={(customUnit) => choose({ customUnit })}
                className="w-24"
                options={[
                  { value: "hours", label: t("workspace.invite_unit_hours") },
                  { value: "days", label: t("workspace.invite_unit_days") },
                ]}
              />
            </>
          )}
        </Choice>
        {groups.length > 0 && (
          <Choice
            label={t("workspace.invite_group_label")}
            value={choices.groupId ?? ""}
            onValueChange={(groupId) => choose({ groupId })}
            options={[
              { value: "", label: t("workspace.invite_group_none") },
              ...groups.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        )}
        {openness.length > 0 && (
          <p className="text-warning text-xs">
            {t("workspace.invite_open_warning", {
              kind: openness.length === 2 ? "both" : (openness[0] as string),
            })}
          </p>
        )}
        {invite && (
          <Input
            readOnly
            aria-label={t("workspace.invites")}
            value={linkOf(invite)}
            onFocus={(event) => event.target.select()}
            className="font-mono text-xs"
          />
        )}
      </div>
      <DialogFooter>
        {location !== "settings_members" && (
          <Button
            variant="link"
            className="mr-auto px-0"
            onClick={() => {
              // The invite dialog is told to close before the settings open, so that it doesn't
              // stay behind them.
              onClose();
              openSettings("members");
            }}
          >
            {t("workspace.invite_manage")}
          </Button>
        )}
        <div className="flex justify-end gap-2">
          <Button variant="outline" disabled={creating} onClick={onClose}>
            {t(copied ? "workspace.invite_done" : "workspace.cancel")}
          </Button>
          <Button
            loading={creating}
            disabled={!workspaceId || (!invite && !body)}
            onClick={() => void copy()}
          >
            {copied ? <Check /> : <Copy />}
            {t(copied ? "workspace.invite_copied_short" : "workspace.invite_copy")}
          </Button>
        </div>
      </DialogFooter>
    </>
  );
}

/**
 * T is the union of the option values. It reaches onValueChange, so that choose gets "24h" or
 * "never" rather than any string.
 */
interface ChoiceProps<T extends string>
  extends Pick<ComponentProps<typeof SelectField<T>>, "value" | "options" | "onValueChange"> {
  readonly label: string;
  /** What has to be typed for some of the options. */
  readonly children?: ReactNode;
}

/**
 * A label, the fields that some options need, and the select itself. The label is a plain span, so
 * the select is given the same text as its aria-label.
 */
function Choice<T extends string>({ label, children, ...select }: ChoiceProps<T>) {
  return (
    <div className="flex min-h-8 items-center gap-2">
      <span className="mr-auto">{label}</span>
      {children}
      <SelectField size="sm" className="w-36" aria-label={label} {...select} />
    </div>
  );
}

/**
 * Direct conversations are left out of the fetched groups. The given group goes first if the list
 * lacks it, and isn't repeated if the list has it. Until data arrives the list holds the given
 * group alone, or is empty, and the form then shows no group choice.
 */
function useOfferedGroups(given: GroupChoice | undefined): readonly GroupChoice[] {
  const workspaceId = useWorkspaceId();
  const { data } = useApiQuery(
    "GET /api/app/groups",
    { workspaceId },
    { topics: [`inbox:${workspaceId}`] },
  );
  const groups = data?.groups.filter(({ is_direct }) => !is_direct) ?? [];
  return given && !groups.some(({ id }) => id === given.id) ? [given, ...groups] : groups;
}
