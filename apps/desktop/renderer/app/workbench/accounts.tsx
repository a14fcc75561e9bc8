// A person may have accounts at this computer and at services of others. One is in use;
// the menu leads to the rest, and an invitation to one more.

import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import type { WorkspaceIdentity } from "@orvane/protocol/records/workspace";
import { Plus } from "lucide-react";
import { useState } from "react";
import { useCoreCalls, useCoreCommand, useCoreEvents, useCoreQuery } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useOpenConversation, useOpenWorkspace } from "../../data/open-conversation.ts";
import { usePlaceAhead } from "../../data/place-ahead.ts";
import { useModalScreen } from "../../data/screens.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useSaveAll } from "../../data/unsaved.ts";
import { useWorkspaceShell } from "../../data/workspace.ts";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Checkbox } from "../../design/checkbox.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { Dialog, DialogContent, DialogHeader } from "../../design/dialog.tsx";
import { DropdownMenuItem, DropdownMenuSeparator } from "../../design/menu.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { SignInSteps } from "../sign-in/sign-in-steps.tsx";

function useAccounts() {
  const { data } = useCoreQuery(["auth", "shell"], "auth.getBootstrap", {});
  return {
    others: (data?.accounts ?? []).filter(
      ({ account_key }) => account_key !== data?.active_account_key,
    ),
    /** They signed out, and come back with one press. */
    left: data?.left_accounts ?? [],
    /** That the person came with, from the browser. */
    invitation: data?.pending_invite_code ?? null,
  };
}

/** Another account takes the page. What is being written is kept for this one first. */
function useAccountChoice() {
  const saveAll = useSaveAll();
  const { execute: choose } = useCoreCommand("auth.useAccount");
  return (accountKey: string) => saveAll().then(() => choose({ accountKey }));
}

/** Leads on to another account of this person, as signing out does. False where there is none. */
export function useNextAccount(): () => boolean {
  const { others } = useAccounts();
  const choose = useAccountChoice();
  return useLatest(() => {
    const next = others.find(({ workspace_ids }) => workspace_ids?.length);
    if (next) void choose(next.account_key);
    return next !== undefined;
  });
}

/**
 * The question is to be drawn. It comes at a service, where nobody gets in again by their name
 * alone, unless the account is deleted already.
 */
export function useSignOut(me: WorkspaceIdentity | null) {
  const { t, formatList } = useI18n();
  const workspaces = useWorkspaceShell(useWorkspaceId())?.workspaces ?? [];
  const core = useCoreCalls();
  const saveAll = useSaveAll();
  const { execute } = useCoreCommand("auth.signOut");
  const [isAsking, setAsking] = useState(false);
  const [keepsWayBack, setKeepsWayBack] = useState(true);
  const [hasUnsent, setHasUnsent] = useState(false);
  const account = me?.account_key ? { accountKey: me.account_key } : {};
  const signOut = (how: { readonly keepsWayBack?: boolean } = {}) =>
    saveAll().then(() => execute({ ...account, ...how }));
  const ask = async () => {
    await saveAll();
    const unsent = await core.query("auth.hasUnsent", account);
    setHasUnsent(unsent.ok && unsent.data);
    setKeepsWayBack(true);
    setAsking(true);
  };
  const question = (
    <ConfirmDialog
      open={isAsking}
      onOpenChange={setAsking}
      title={t("desktop.accounts.sign_out_title", { place: me ? new URL(me.origin).host : "" })}
      body={t("desktop.accounts.sign_out_body")}
      subject={formatList(workspaces.map(({ name }) => name))}
      cancelLabel={t("settings.account.security.delete_cancel")}
      confirmLabel={t("common.sign.sign_out_title")}
      destructive={!keepsWayBack}
      onConfirm={() => signOut({ keepsWayBack })}
    >
      <label className="flex items-start gap-3 rounded-lg border px-3 py-2.5">
        <Checkbox
          className="mt-0.5"
          checked={keepsWayBack}
          onCheckedChange={(next) => setKeepsWayBack(next)}
        />
        <span>
          <span className="block font-medium">{t("desktop.accounts.sign_out_keep")}</span>
          <span className="text-muted-foreground text-xs">
            {t("desktop.accounts.sign_out_kept")}
          </span>
        </span>
      </label>
      {(hasUnsent || !keepsWayBack) && (
        <p role="alert">
          {!keepsWayBack && `${t("desktop.accounts.sign_out_forgotten")} `}
          {hasUnsent && t(`desktop.accounts.sign_out_${keepsWayBack ? "waits" : "unsent"}`)}
        </p>
      )}
    </ConfirmDialog>
  );
  return {
    signOut: () => void (me?.at_service ? ask() : signOut()),
    /** The account is no more. */
    forget: () => void signOut(),
    question,
  };
}

/**
 * Links and notices may lead to a workspace of another account of this person. Gives what switches
 * to that one, and says whether there is one; the place opens there with `open`.
 */
export function usePlacesElsewhere(
  open: (place: NavigateToPayload) => void,
): (place: NavigateToPayload) => boolean {
  const ahead = usePlaceAhead(open);
  const { data } = useCoreQuery(["auth", "shell"], "auth.getBootstrap", {});
  const choose = useAccountChoice();
  return (place) => {
    const { accountKey, workspaceId } = place;
    const isOwn =
      accountKey === undefined
        ? (data?.shell?.workspaces.some(({ id }) => id === workspaceId) ?? true)
        : accountKey === data?.active_account_key;
    const [owner, ...more] = (data?.accounts ?? []).filter(({ account_key, workspace_ids }) =>
      accountKey === undefined
        ? account_key !== data?.active_account_key && workspace_ids?.includes(workspaceId)
        : account_key === accountKey,
    );
    // A service could say that it has the workspaces of another one.
    if (isOwn || !owner || more.length > 0) return false;
    ahead.set(owner.account_key, place);
    void choose(owner.account_key).then(({ ok }) => {
      if (!ok) ahead.clear();
    });
    return true;
  };
}

export function AccountItems({ onJoin }: { readonly onJoin: () => void }) {
  const { others, left } = useAccounts();
  const { t } = useI18n();
  const choose = useAccountChoice();
  return (
    <>
      {[...others, ...left].map(({ account_key, name = "", email = "", origin, here }) => (
        <DropdownMenuItem key={account_key} onClick={() => void choose(account_key)}>
          <EntityAvatar kind="person" name={name || email} src={null} />
          <span className="min-w-0">
            <span className="block truncate">{name || email}</span>
            {name && email && (
              <span className="block truncate text-muted-foreground text-xs">{email}</span>
            )}
            <span className="block truncate text-muted-foreground text-xs">
              {here ? t("desktop.accounts.here") : new URL(origin).host}
              {left.some((one) => one.account_key === account_key) &&
                ` · ${t("desktop.accounts.signed_out")}`}
            </span>
          </span>
        </DropdownMenuItem>
      ))}
      <DropdownMenuItem onClick={onJoin}>
        <Plus /> {t("desktop.accounts.join")}
      </DropdownMenuItem>
      <DropdownMenuSeparator />
    </>
  );
}

interface JoinDialogProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

export function JoinDialog({ open, onClose }: JoinDialogProps) {
  const { invitation } = useAccounts();
  const { t } = useI18n();
  const openWorkspace = useOpenWorkspace();
  const openConversation = useOpenConversation();
  const { execute: keep } = useCoreCommand("auth.setPendingInviteCode");
  /** Until the core has forgotten it. */
  const [dismissed, setDismissed] = useState<string | null>(null);
  if (dismissed !== null && invitation === null) setDismissed(null);
  const isOpen = open || (invitation !== null && invitation !== dismissed);
  useModalScreen("workspace_join", isOpen);
  const close = () => {
    setDismissed(invitation);
    onClose();
    if (invitation !== null) void keep({ code: null });
  };
  // Whoever signs in with the account that is in use sees no other workspace come up.
  useCoreEvents(isOpen ? ["auth"] : [], ({ kind, payload }) => {
    if (kind === "auth_state_changed" && payload.state === "signed_in") close();
  });
  return (
    <Dialog open={isOpen} onOpenChange={(next) => !next && close()}>
      <DialogContent>
        <DialogHeader
          title={t("desktop.accounts.join_title")}
          description={t("desktop.accounts.join_body")}
        />
        <div>
          <SignInSteps
            pendingInviteCode={invitation}
            invited
            onJoined={({ workspaceId, convStreamId }) => {
              close();
              if (convStreamId) openConversation(workspaceId, convStreamId);
              else void openWorkspace(workspaceId);
            }}
          />
        </div>
      </DialogContent>
    </Dialog>
  );
}
