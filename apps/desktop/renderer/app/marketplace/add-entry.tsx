/*
 * Asks under which name a marketplace entry shall join, has the core add it to the active
 * workspace, and then takes the user to the result. The form in `AddDialog` hands the name to
 * `add`, which sends it with the entry's id and the user's locale. The answer names a target, an
 * agent or a group, and its kind decides both what is recorded and where the user goes. Until that
 * answer comes, `pending` keeps the form busy.
 */
import type { MarketplaceEntry } from "@orvane/protocol/records/marketplace";
import { useCoreCommand } from "../../data/hooks.ts";
import { useOpenAgentSession } from "../../data/open-conversation.ts";
import { useAnalyticsEvent } from "../../data/screens.ts";
import { useGoTo, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { ModelBadge } from "../../design/model-badge.tsx";
import { Fact } from "../../design/settings.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { useAgentLimitText } from "../agents/limit-text.ts";
import { AddDialog } from "./add-dialog.tsx";
import { EntryFace } from "./entry-list.tsx";

const NAME_LIMIT = 80;

interface AddEntryDialogProps {
  readonly entry: MarketplaceEntry;
  /** A name that nobody here has yet. */
  readonly suggestedName: string;
  readonly open: boolean;
  readonly onClose: () => void;
}

/** Brings an entry into the workspace, and the user to it. */
export function AddEntryDialog({ entry, suggestedName, open, onClose }: AddEntryDialogProps) {
  const { locale } = useI18n();
  const text = useNamespacedT("agent-marketplace");
  const activeWorkspaceId = useWorkspaceId();
  const goTo = useGoTo();
  const openSession = useOpenAgentSession();
  const recordEvent = useAnalyticsEvent();
  // A reason listed here gets its own text, and other failures get the general one. An entry that
  // is gone has a text that does not advise another try, as that could not help.
  const { execute, pending } = useCoreCommand("POST /api/app/agent-marketplace/{id}/use", {
    failed: text("use_failed"),
    reasons: { agent_limit_reached: useAgentLimitText(), not_found: text("unavailable") },
  });

  const add = async (name: string) => {
    const result = await execute({
      id: entry.id,
      workspaceId: activeWorkspaceId,
      body: { locale, name },
    });
    // After a failure the dialog stays open with the typed name, so the user can change it or try
    // again.
    if (!result.ok) return;
    const { target } = result.data;
    onClose();
    recordEvent("agent_marketplace_added", {
      workspace_id: activeWorkspaceId,
      entry_id: entry.id,
      target_kind: target.kind,
      target_id: target.kind === "agent" ? target.agent_id : target.group_id,
    });
    // An agent comes with a session to open. A group is reached by its conversation, whose id is
    // built from the group's: `r9` becomes `group:r9`.
    if (target.kind === "agent") openSession(target.agent_id, target.session_id);
    else goTo({ convStreamId: `group:${target.group_id}` });
  };
  const { kind, name, description, members } = entry;
  return (
    <AddDialog
      open={open}
      face={<EntryFace entry={entry} />}
      title={name}
      description={description}
      nameLabel={text(kind === "group" ? "group_name" : "name")}
      nameLimit={NAME_LIMIT}
      suggestedName={suggestedName}
      busy={pending}
      onAdd={(wanted) => void add(wanted)}
      onClose={onClose}
    >
      {kind === "agent" && (
        <Fact term={text("model")}>
          <ModelName id={entry.model} />
        </Fact>
      )}
      {members.map((member) => (
        <Fact
          key={member.id}
          term={
            <>
              <EntryFace entry={{ ...member, model: null }} /> {member.name}
            </>
          }
        >
          <ModelName id={member.model} />
        </Fact>
      ))}
    </AddDialog>
  );
}

/**
 * An entry without a model of its own, where the id is null, shows the text for the default model
 * instead of a badge.
 */
function ModelName({ id }: { readonly id: string | null }) {
  const text = useNamespacedT("agent-marketplace");
  return id ? <ModelBadge modelId={id} showLabel /> : text("default_model");
}
