// A new AI teammate, and the first conversation with it.

import { type FormEvent, type ReactNode, useState } from "react";
import type { AgentRecord } from "../../../shared/records/agents.ts";
import { useCoreTransport } from "../../data/core-provider.tsx";
import { CoreCallError, useErrorText } from "../../data/errors.ts";
import { useApiRequest } from "../../data/hooks.ts";
import { prepareSession } from "../../data/open-conversation.ts";
import { useWorkbenchOverlays, useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../design/dialog.tsx";
import { Input, Textarea } from "../../design/input.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export function CreateAgentDialog() {
  const { createAgentOpen: open } = useWorkbenchOverlays();
  const { setCreateAgentOpen } = useWorkbenchStore();
  return (
    <Dialog open={open} onOpenChange={setCreateAgentOpen}>
      <DialogContent showCloseButton={false} className="sm:max-w-xl">
        <AgentForm onClose={() => setCreateAgentOpen(false)} />
      </DialogContent>
    </Dialog>
  );
}

function AgentForm({ onClose }: { readonly onClose: () => void }) {
  const { t } = useI18n();
  const errorText = useErrorText();
  const transport = useCoreTransport();
  const { activeWorkspaceId: workspaceId, selectConversation } = useWorkbenchStore();
  const { execute, pending } = useApiRequest();
  const [fields, setFields] = useState({ name: "", tagline: "", description: "" });
  const [error, setError] = useState("");
  const text = (key: string) => t(`settings.agents.create.${key}`);

  const create = async (event: FormEvent) => {
    event.preventDefault();
    const callsign = fields.name.trim();
    setError(callsign ? "" : text("name_required"));
    if (!callsign || pending) return;
    const body = {
      callsign,
      tagline: fields.tagline.trim(),
      description: fields.description.trim(),
      model: null,
      thinking_level: null,
      teammate_access: true,
      runtime_kind: "cloud",
      local_runtime_id: null,
      local_agent_driver: null,
    };
    const result = await execute({ method: "POST", path: "/api/app/agents", workspaceId, body });
    if (!result.ok) {
      setError(errorText(new CoreCallError(result.error), text("create_failed")));
      return;
    }
    onClose();
    const { agent } = result.data as { readonly agent: AgentRecord };
    const { id, avatar, runtime_kind, model } = agent;
    const started = { id, name: agent.callsign, avatar, runtime_kind, model_id: model };
    const convStreamId = await prepareSession(transport, workspaceId, started);
    if (convStreamId) selectConversation(convStreamId);
  };
  const field = (
    name: keyof typeof fields,
    label: string,
    Control: typeof Input | typeof Textarea,
    placeholder: string,
  ): ReactNode => (
    <div>
      <label htmlFor={`new-agent-${name}`} className="mb-1.5 block font-medium">
        {t(label)}
      </label>
      <Control
        id={`new-agent-${name}`}
        disabled={pending}
        value={fields[name]}
        placeholder={placeholder}
        onChange={({ target }: { readonly target: { readonly value: string } }) =>
          setFields({ ...fields, [name]: target.value })
        }
      />
    </div>
  );
  return (
    <form noValidate onSubmit={(event) => void create(event)} className="flex flex-col gap-4">
      <DialogHeader>
        <DialogTitle>{text("title")}</DialogTitle>
        <DialogDescription>{text("description")}</DialogDescription>
      </DialogHeader>
      {field("name", "settings.agents.field_name", Input, text("name_placeholder"))}
      {field("tagline", "settings.agents.field_tagline", Input, text("tagline_placeholder"))}
      {field(
        "description",
        "settings.agents.field_description",
        Textarea,
        text("description_placeholder"),
      )}
      {error && (
        <p role="alert" className="text-destructive">
          {error}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={pending} onClick={onClose}>
          {text("cancel")}
        </Button>
        <Button type="submit" loading={pending}>
          {text("submit")}
        </Button>
      </DialogFooter>
    </form>
  );
}
