// The way to a model: which one there is, what is missing or wrong, and the button that leads to
// the page on which one is lent.

import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import { Check, Cpu } from "lucide-react";
import type { ReactNode } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { CardFrame } from "../actions/card-frame.tsx";

interface LendModelProps {
  readonly workspaceId: string;
  /** It goes once there is a model: what it stands below remains. */
  readonly isUntilFound?: boolean;
  /** What to do next, below a failure that has told what is wrong. */
  readonly next?: ReactNode;
}

export function ModelSetupCard({ workspaceId }: LendModelProps) {
  const { t } = useI18n();
  return (
    <CardFrame icon={<Cpu />} title={t("desktop.models.until_then")}>
      <LendModel workspaceId={workspaceId} />
    </CardFrame>
  );
}

/** Undefined at a service: nobody lends it a model from here. */
export function useModelLending() {
  const { t } = useI18n();
  const isAtService = useWorkspaceIdentity()?.at_service === true;
  const { execute, pending } = useCoreCommand("host.openModelPage");
  const toast = useToast();
  const open = useLatest(async () => {
    const { ok } = await execute({});
    if (ok) toast.message(t("desktop.link.opened_behind"));
  });
  return isAtService ? undefined : { open, pending };
}

export function LendModel({ workspaceId, isUntilFound = false, next }: LendModelProps) {
  const { t } = useI18n();
  const { data: catalogue } = useApiQuery("GET /api/app/models", { workspaceId });
  const search = useCoreCommand("host.findModels");
  const lending = useModelLending();
  // What is below keeps its place while model programs are looked for.
  if (!catalogue) return <div className="h-17" />;
  const { models, default_model_id: usual, troubles: all = [] } = catalogue;
  const troubles = next ? [] : all;
  const found = models.find(({ id, is_out }) => id === usual && id !== SCRIPTED_MODEL && !is_out);
  if (isUntilFound && found) return null;
  const foundNote = found && (
    <p className="flex items-center gap-1.5 text-success">
      <Check className="size-4 shrink-0" /> {t("desktop.models.found", { model: found.name })}
    </p>
  );
  if (!lending)
    return (
      <>
        {foundNote ?? <p className="text-muted-foreground">{t("desktop.models.at_service")}</p>}
        {next}
      </>
    );
  return (
    <div className="wrap-anywhere flex flex-col gap-2.5">
      {foundNote}
      {!found && all.length === 0 && (
        <p className="text-muted-foreground">{t("desktop.models.missing")}</p>
      )}
      {troubles.map(({ kind, server }) => (
        <p key={`${kind} ${server}`} role="alert" className="text-warning">
          {t(`desktop.models.trouble_${kind}`, { server })}
        </p>
      ))}
      <div className="flex flex-wrap gap-2">
        <Button
          size="sm"
          variant={found ? "outline" : "default"}
          loading={lending.pending}
          onClick={() => void lending.open()}
        >
          {t("desktop.models.lend")}
        </Button>
        {next}
        {!next && (!found || troubles.length > 0) && (
          <Button
            size="sm"
            variant="outline"
            loading={search.pending}
            onClick={() => void search.execute({})}
          >
            {t("common.error_pages.error_retry")}
          </Button>
        )}
      </div>
    </div>
  );
}
