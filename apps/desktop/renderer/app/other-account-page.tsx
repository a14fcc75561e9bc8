// What the window of a conversation shows while somebody uses another account than its own.

import type { KnownAccount } from "@orvane/protocol/records/workspace";
import { useCoreCommand } from "../data/hooks.ts";
import { Button } from "../design/button.tsx";
import { EmptyState } from "../design/states.tsx";
import { useI18n } from "../i18n/provider.tsx";

/**
 * The button only asks the core to use the owner's account. Nothing here waits for the answer or
 * changes the page.
 */
export function OtherAccountPage({ owner }: { readonly owner: KnownAccount }) {
  const { t } = useI18n();
  const { execute: choose } = useCoreCommand("auth.useAccount");
  const { account_key, name = "", email = "", origin, here } = owner;
  const place = here ? t("desktop.accounts.here") : new URL(origin).host;
  return (
    <main className="grid h-screen place-content-center bg-background">
      <EmptyState
        kind="empty"
        title={t("desktop.accounts.other_title", { name: name || email })}
        description={place}
        action={
          <Button size="sm" onClick={() => void choose({ accountKey: account_key })}>
            {t("desktop.accounts.switch")}
          </Button>
        }
      />
    </main>
  );
}
