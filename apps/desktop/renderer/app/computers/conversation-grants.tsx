// What people allowed for whole conversations, to be taken back where they set how far
// agents may reach.

import type { ComputerGrant } from "@orvane/protocol/records/computers";
import { showControls } from "../../cards/visible-controls.ts";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import { LabeledControlRow, SettingsBox } from "../../design/settings.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ComputerDeeds } from "./computer-deeds.tsx";

export function ConversationGrants({ workspaceId }: { readonly workspaceId: string }) {
  const { t } = useI18n();
  const { data, refetch } = useApiQuery(
    "GET /api/app/computer-grants",
    { workspaceId },
    { topics: ["connectors", `agents:${workspaceId}`] },
  );
  // One pending flag serves the whole list: while one grant is being taken back, the buttons of
  // all rows are disabled.
  const { execute, pending } = useCoreCommand("DELETE /api/app/computer-grants/{id}");
  // Empty until the first answer arrives, which leaves out the whole section with its heading.
  const grants = data?.grants ?? [];
  // The row isn't removed here. It goes when the refetched list no longer has the grant, so the
  // refetch must come after the delete has been answered.
  const takeBack = async (id: string) => {
    await execute({ id, workspaceId });
    await refetch();
  };
  // The two broad kinds have fixed texts, and the grant's own name is used only for the others.
  const subject = ({ kind, name }: ComputerGrant) =>
    kind === "computer"
      ? t("desktop.my_computer.grant_all")
      : kind === "accounts"
        ? t("desktop.my_computer.grant_accounts")
        : showControls(name);
  return (
    <>
      {grants.length > 0 && (
        <section className="flex flex-col gap-2">
          <h2 className="font-medium text-muted-foreground text-xs">
            {t("desktop.my_computer.grants_title")}
          </h2>
          <SettingsBox>
            {grants.map((grant) => {
              // Agent "Scout" and title "Invoices" give "Scout · Invoices". An empty or absent
              // part is dropped together with its separator, so "Scout" alone stays "Scout".
              const place = [grant.agent, grant.title].filter(Boolean).join(" · ");
              return (
                <LabeledControlRow key={grant.id} label={subject(grant)} hint={place}>
                  <Button
                    size="sm"
                    variant="outline"
                    disabled={pending}
                    aria-label={`${t("desktop.my_computer.grant_take_back")}: ${subject(grant)}, ${place}`}
                    onClick={() => void takeBack(grant.id)}
                  >
                    {t("desktop.my_computer.grant_take_back")}
                  </Button>
                </LabeledControlRow>
              );
            })}
          </SettingsBox>
        </section>
      )}
      <ComputerDeeds deeds={data?.deeds ?? []} />
    </>
  );
}
