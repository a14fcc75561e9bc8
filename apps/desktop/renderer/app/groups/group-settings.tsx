// What a group is called, who sees it, how agents behave in it, and who belongs to it.

import { containingConversation } from "@orvane/protocol/conv-stream-id";
import { emptyDraft, joinedDraft } from "@orvane/protocol/joined-draft";
import { nameFrom } from "@orvane/protocol/names";
import type { GroupMeta } from "@orvane/protocol/records/conversation";
import {
  type GroupChanges,
  type GroupVisibility,
  LONGEST_GROUP_NAME,
} from "@orvane/protocol/records/groups";
import { ChevronRight, Globe, Lock, Pencil } from "lucide-react";
import { createElement, useEffect, useState } from "react";
import { isGone } from "../../data/errors.ts";
import { useCoreCommand, useCoreSelection } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useModalScreen } from "../../data/screens.ts";
import {
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import { useWish } from "../../data/wish.ts";
import { useWorkspaceShell } from "../../data/workspace.ts";
import { useWritten } from "../../data/written.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { Dialog, DialogContent, DialogTitle, useUnsaved } from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { Input, Textarea } from "../../design/input.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { SegmentedControl } from "../../design/segmented-control.tsx";
import { LabeledControlRow, SettingsBox } from "../../design/settings.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ScriptedNote } from "../agents/scripted-note.tsx";
import { AvatarDialog } from "../avatar/avatar-dialog.tsx";
import { InviteDialog } from "../invite/invite-dialog.tsx";
import { AddMembers } from "./add-members.tsx";
import { GroupMembers } from "./group-members.tsx";
import { LeaveGroup } from "./leave-group.tsx";

/**
 * Keyed by the visibility values, so a new visibility needs an icon here before the title and the
 * segmented control can draw it.
 */
const visibilityIcons = { public: Globe, private: Lock };
const NAME_ID = "group-name";
const RULES_ID = "group-rules";
/**
 * Limits the avatars, not the number beside them: a group of seven shows four faces and the number
 * 7.
 */
const FACES_SHOWN = 4;

/**
 * Members are reached from the settings and adding from the members; each way back goes one step,
 * from add to members and from members to settings.
 */
type GroupSettingsView = "settings" | "members" | "add";

/** The settings of the group that is open. */
export function GroupSettingsDialog() {
  const groupSettingsOpen = useWorkbenchState((state) => state.groupSettingsOpen);
  const activeWorkspaceId = useWorkspaceId();
  const activeConvStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const { setGroupSettingsOpen } = useWorkbenchActions();
  // With no open conversation this stays falsy, which also keeps the query below disabled.
  const convStreamId = activeConvStreamId && containingConversation(activeConvStreamId);
  // Enabled just for ids that start with "group:", so the empty id merely fills the parameter
  // while there is nothing to ask for. A conversation that is gone gives null instead of the last
  // known meta, which takes the dialog away.
  const record = useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId: activeWorkspaceId, convStreamId: convStreamId ?? "" },
    ({ data, error }) => (isGone(error) ? null : (data?.meta as GroupMeta | null | undefined)),
    { enabled: convStreamId?.startsWith("group:") ?? false },
  );
  // Both null, for a group that is gone, and undefined, for no data, count as having no record.
  const isOrphan = groupSettingsOpen && !record;
  useEffect(() => {
    // They would come up again with the next group.
    if (isOrphan) setGroupSettingsOpen(false);
  }, [isOrphan, setGroupSettingsOpen]);
  // The key gives another group a fresh GroupSettings, so neither the view nor an open invitation
  // carries over from the group before it.
  return (
    record && (
      <GroupSettings
        key={record.group.id}
        record={record}
        open={groupSettingsOpen}
        onOpenChange={setGroupSettingsOpen}
      />
    )
  );
}

interface GroupSettingsProps {
  readonly record: GroupMeta;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

/**
 * Holds what must outlast the dialog's content: which view is shown and whether the invitation is
 * open. The drafts live further down in Views and go when the content does.
 */
function GroupSettings({ record, open, onOpenChange }: GroupSettingsProps) {
  const [view, setView] = useState<GroupSettingsView>("settings");
  const [isInviting, setIsInviting] = useState(false);
  useModalScreen("group_settings", open);
  // Closing by the dialog itself and closing through close() both pass here, so the next opening
  // starts at the settings and not at the members.
  const change = (next: boolean) => {
    if (!next) setView("settings");
    onOpenChange(next);
  };
  const close = () => change(false);
  const { id, name } = record.group;
  return (
    <>
      <Dialog open={open} onOpenChange={change}>
        <DialogContent
          className={
            view === "settings"
              ? "sm:max-w-lg"
              : "h-[min(640px,calc(100vh-2rem))] overflow-hidden sm:max-w-lg"
          }
        >
          <Views
            record={record}
            view={view}
            onView={setView}
            onInvite={() => {
              // The settings close before the invitation opens, so the two dialogs are not open
              // together. InviteDialog stands beside the settings dialog and not within it,
              // otherwise closing the settings would take it away too.
              close();
              setIsInviting(true);
            }}
            onClose={close}
          />
        </DialogContent>
      </Dialog>
      <InviteDialog
        open={isInviting}
        onOpenChange={setIsInviting}
        location="group_settings"
        group={{ id, name }}
      />
    </>
  );
}

interface ViewsProps {
  readonly record: GroupMeta;
  readonly view: GroupSettingsView;
  readonly onView: (view: GroupSettingsView) => void;
  readonly onInvite: () => void;
  readonly onClose: () => void;
}

/** Lives while the dialog is open: what is written stays on the way to the members and back. */
function Views({ record, view, onView, onInvite, onClose }: ViewsProps) {
  // Both drafts are held above the switch because SettingsView is unmounted whenever another view
  // is shown. It also means that the save on unmount in useRules belongs to the closing of the
  // dialog, not to a change of view.
  const name = useWritten(record.group.name);
  const rules = useRules(record);
  switch (view) {
    case "settings":
      return (
        <SettingsView
          record={record}
          name={name}
          rules={rules}
          onMembers={() => onView("members")}
          onClose={onClose}
        />
      );
    case "members":
      return (
        <GroupMembers
          record={record}
          onBack={() => onView("settings")}
          onAdd={() => onView("add")}
          onInvite={onInvite}
          onClose={onClose}
        />
      );
    case "add":
      return <AddMembers record={record} onBack={() => onView("members")} />;
  }
}

/**
 * The text of a field and its setter, in the order in which NameField takes them apart.
 */
type TextState = readonly [text: string, setText: (text: string) => void];

interface Rules {
  readonly text: string;
  readonly setText: (text: string) => void;
  readonly save: () => void;
}

/**
 * Ends the text with a line break, so that its last line has the same form as the lines before it
 * when drafts are joined. "Be brief" becomes "Be brief\n", while an empty text stays empty and
 * adds no blank line.
 */
const linesOf = (text: string) => ({ ...emptyDraft, text: text && `${text}\n` });

/**
 * Rules are kept when the field is left, in whichever way: also when the dialog closes
 * around it. What others have kept meanwhile stays in them.
 */
function useRules({ group }: GroupMeta): Rules {
  const { change } = useGroupChange(group.id);
  // Trimmed like the text in save, so that blanks around the stored rules never count as a change.
  const stored = group.standing_instructions.trim();
  // Three texts are kept apart: text is what the field shows, saved is what was last stored or
  // sent from here, and lastStored is the stored value seen in the previous render, which tells
  // when the group has changed.
  const [text, setText] = useState(stored);
  const [saved, setSaved] = useState(stored);
  const [lastStored, setLastStored] = useState(stored);
  // State is set during rendering, so React renders again with the new values before the old ones
  // are shown. Setting lastStored makes the condition false the next time; without it this would
  // loop.
  if (stored !== lastStored) {
    setLastStored(stored);
    setSaved(stored);
    // A stored value equal to saved is this field's own change coming back, and the text is left
    // alone. Say "A" was sent and the field has since grown to "A\nB": when "A" arrives, the B
    // stays untouched. Any other value came from elsewhere and is joined with the text, with saved
    // as their common base. Here saved is still the old base, since setSaved takes effect in the
    // next render. The trimming takes off the line break that linesOf added.
    if (stored !== saved)
      setText(joinedDraft(linesOf(stored), linesOf(saved), linesOf(text)).text.trimEnd());
  }
  const save = useLatest(() => {
    const wanted = text.trim();
    // Leaving the field and then closing the dialog calls this twice. Once the first call has
    // updated saved, the second finds nothing new and sends nothing.
    if (wanted === saved) return;
    // Set before the answer is there, so that the stored value is recognised as this field's own
    // when it arrives. If the change fails, saved goes back to what it was: with "A" saved and "B"
    // refused, the field still shows "B", differs from "A" again, and is sent the next time it is
    // left.
    setSaved(wanted);
    void change({ standing_instructions: wanted }).then((isSaved) => !isSaved && setSaved(saved));
  });
  // The effect does nothing on mount; it returns save as its cleanup, which runs on unmount. This
  // keeps the rules when the dialog closes without the field having lost focus.
  useEffect(() => save, [save]);
  const isOffline = useWorkspaceShell(useWorkspaceId())?.online === false;
  // Online, closing sends the rules, so there is nothing to warn of. Offline, they are reported as
  // unsaved while they differ. A workspace whose state is not known yet does not count as offline,
  // since the comparison is with false.
  useUnsaved(isOffline && text.trim() !== saved);
  return { text, setText, save };
}

interface SettingsViewProps {
  readonly record: GroupMeta;
  readonly name: TextState;
  readonly rules: Rules;
  readonly onMembers: () => void;
  readonly onClose: () => void;
}

/** Answers whether the group has it now. */
function useGroupChange(id: string) {
  const workspaceId = useWorkspaceId();
  const { t } = useI18n();
  const { execute, pending } = useCoreCommand(
    "PATCH /api/app/groups/{id}",
    t("settings.chat.action_failed"),
  );
  // Reduces the result to ok, which is enough for useRules to put its state back after a failure.
  const change = async (body: GroupChanges) => (await execute({ id, workspaceId, body })).ok;
  return { change, pending };
}

/**
 * Each setting is stored by itself and there is no common save: the choices when they are made,
 * the rules when their field is left, the name by its button or Enter.
 */
function SettingsView({ record, name, rules, onMembers, onClose }: SettingsViewProps) {
  const { t } = useI18n();
  const { group, members } = record;
  const { change } = useGroupChange(group.id);
  // Covers the name, the avatar, the reply mode and the rules. Visibility has a permission of its
  // own, can.set_visibility, so one may be open to change while the other is not.
  const canEdit = group.can.edit;
  // The icon, the hint, the control and LeaveGroup all read this value instead of
  // group.visibility, so they agree with one another while a change is under way.
  const [visibility, setVisibility] = useWish(group.visibility, (next) =>
    change({ visibility: next }),
  );
  const [replyMode, setReplyMode] = useWish(group.reply_mode, (next) =>
    change({ reply_mode: next }),
  );
  const [isOpening, setIsOpening] = useState(false);
  const Icon = visibilityIcons[visibility];
  const chooseVisibility = (next: GroupVisibility) => {
    // Going from private to public is asked about first. Until it is confirmed the control keeps
    // showing private, so cancelling has nothing to undo. Going private is applied at once.
    if (next === "public" && visibility === "private") setIsOpening(true);
    else void setVisibility(next);
  };
  return (
    <>
      <DialogTitle className="flex items-center gap-2">
        <Icon className="size-4 text-muted-foreground" />
        {t("settings.chat.group_settings")}
      </DialogTitle>
      <NameField record={record} name={name} canEdit={canEdit} />
      <SettingsBox>
        <LabeledControlRow
          label={t("settings.chat.group_visibility_label")}
          hint={t(`settings.chat.group_visibility_${visibility}_hint`)}
        >
          <SegmentedControl
            role="radiogroup"
            aria-label={t("settings.chat.group_visibility_label")}
            value={visibility}
            disabled={!group.can.set_visibility}
            onValueChange={chooseVisibility}
            options={(["public", "private"] as const).map((value) => ({
              value,
              label: t(`settings.chat.group_visibility_${value}`),
              icon: createElement(visibilityIcons[value]),
            }))}
          />
        </LabeledControlRow>
        <LabeledControlRow label={t("settings.chat.group_reply_mode")}>
          <SegmentedControl
            role="radiogroup"
            aria-label={t("settings.chat.group_reply_mode")}
            value={replyMode}
            disabled={!canEdit}
            onValueChange={(next) => void setReplyMode(next)}
            options={(["stream", "thread"] as const).map((value) => ({
              value,
              label: t(`settings.chat.group_reply_${value}`),
            }))}
          />
        </LabeledControlRow>
        <div className="px-3.5 py-2.5">
          <Field label={t("settings.chat.group_agent_instructions_label")} htmlFor={RULES_ID}>
            <Textarea
              id={RULES_ID}
              rows={2}
              value={rules.text}
              readOnly={!canEdit}
              placeholder={canEdit ? t("settings.chat.group_agent_instructions_placeholder") : ""}
              onChange={(event) => rules.setText(event.target.value)}
              onBlur={rules.save}
            />
          </Field>
          <ScriptedNote
            agentIds={members.filter(({ kind }) => kind === "agent").map(({ id }) => id)}
          />
        </div>
        <button
          type="button"
          onClick={onMembers}
          className="flex w-full items-center gap-2 px-3.5 py-2.5 text-left hover:bg-accent/60"
        >
          <span className="mr-auto font-medium">{t("settings.chat.group_manage_members")}</span>
          <span className="flex -space-x-1.5" aria-hidden="true">
            {members.slice(0, FACES_SHOWN).map(({ kind, id, name, avatar }) => (
              <Avatar
                key={`${kind}:${id}`}
                name={name}
                avatar={avatar}
                size="xs"
                fallback={kind === "agent" ? "agent" : "person"}
              />
            ))}
          </span>
          <span className="text-muted-foreground tabular-nums">{members.length}</span>
          <ChevronRight className="size-4 text-muted-foreground" />
        </button>
      </SettingsBox>
      <LeaveGroup record={record} visibility={visibility} onClose={onClose} />
      <ConfirmDialog
        open={isOpening}
        onOpenChange={setIsOpening}
        title={t("settings.chat.group_visibility_public")}
        body={t("settings.chat.group_visibility_public_confirm")}
        cancelLabel={t("settings.chat.group_cancel")}
        confirmLabel={t("settings.chat.group_visibility_public")}
        destructive={false}
        onConfirm={() => setVisibility("public")}
      />
    </>
  );
}

interface NameFieldProps {
  readonly record: GroupMeta;
  readonly name: TextState;
  readonly canEdit: boolean;
}

function NameField({ record: { group }, name: [name, setName], canEdit }: NameFieldProps) {
  const { t } = useI18n();
  const { change, pending } = useGroupChange(group.id);
  // The comparison uses what nameFrom makes of the text, not the text as typed. If that is empty
  // or equals the stored name, there is neither a button nor a request.
  const wanted = nameFrom(name);
  const isNew = canEdit && wanted !== "" && wanted !== group.name;
  // Unlike the rules, a name is not stored when the dialog closes, so a changed one is reported as
  // unsaved whether online or not.
  useUnsaved(isNew);
  const save = () => {
    // The button is disabled while a change is pending, but Enter in the field gets here without
    // it, so the check is needed here as well.
    if (!isNew || pending) return;
    // Puts the form that is sent into the field. If the change fails, wanted still differs from
    // the stored name, so the button stays for another try.
    setName(wanted);
    void change({ name: wanted });
  };
  return (
    <div className="flex items-end gap-3">
      <AvatarButton group={group} disabled={!canEdit} />
      <div className="min-w-0 grow">
        <Field label={t("settings.chat.group_name_label")} htmlFor={NAME_ID}>
          <Input
            id={NAME_ID}
            maxLength={LONGEST_GROUP_NAME}
            value={name}
            readOnly={!canEdit}
            placeholder={t("settings.chat.group_name_placeholder")}
            onChange={(event) => setName(event.target.value)}
            onKeyDown={(event) => {
              // An Enter that ends the composition of a character, as with Japanese input, must
              // not store a half-written name.
              if (event.key === "Enter" && !isComposingEvent(event.nativeEvent)) save();
            }}
          />
        </Field>
      </div>
      {isNew && (
        <Button disabled={pending} onClick={save}>
          {t("settings.chat.group_save")}
        </Button>
      )}
    </div>
  );
}

interface AvatarButtonProps {
  readonly group: GroupMeta["group"];
  readonly disabled: boolean;
}

/**
 * Shows the avatar as a button and opens its dialog, which stands beside the button so that clicks
 * inside it do not count as clicks on the button. onSave hands over the promise of change, through
 * which the dialog can learn whether the avatar was stored.
 */
function AvatarButton({ group, disabled }: AvatarButtonProps) {
  const { t } = useI18n();
  const { change } = useGroupChange(group.id);
  const [isEditing, setIsEditing] = useState(false);
  const { id, name, avatar } = group;
  return (
    <>
      <button
        type="button"
        aria-label={t("settings.chat.group_avatar_edit")}
        disabled={disabled}
        onClick={() => setIsEditing(true)}
        className="group relative shrink-0 rounded-[14px]"
      >
        <Avatar name={name} avatar={avatar} size="lg" fallback="room" />
        <span className="absolute inset-0 grid place-items-center rounded-[14px] bg-black/45 text-white opacity-0 group-focus-visible:opacity-100 group-enabled:group-hover:opacity-100">
          <Pencil className="size-4" />
        </span>
      </button>
      <AvatarDialog
        open={isEditing}
        onOpenChange={setIsEditing}
        title={t("settings.chat.group_avatar_label")}
        name={name}
        value={avatar}
        upload={{ groupId: id }}
        fallback="room"
        labels={{ cancel: t("settings.chat.group_cancel"), save: t("settings.chat.group_save") }}
        onSave={(value) => change({ avatar: value })}
      />
    </>
  );
}
