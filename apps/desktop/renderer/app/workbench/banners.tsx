// What keeps a whole window from working as it should, and what can be done about it.

import type { WorkspaceShell } from "@orvane/protocol/records/workspace";
import { type ReactNode, useEffect, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { InlineBanner } from "../../design/banner.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * An outage that ends within these two seconds never shows a banner, because the pending timer is
 * cleared first.
 */
const OFFLINE_PATIENCE_MS = 2000;

/**
 * The first three conditions each silence whatever follows them: an expired sign-in, then a
 * service_version, then a service without a workspace. Only when none of them holds can the
 * offline and store loss banners appear, and those two may stand together.
 */
export function useBanners(shell: WorkspaceShell | undefined): readonly ReactNode[] {
  const { t } = useI18n();
  const { execute: signIn } = useCoreCommand("auth.startBrowserSignIn");
  const { execute: dismissLoss } = useCoreCommand("system.dismissStoreLoss");
  const expired = shell?.auth_state === "reauth_required";
  // Only an explicit false counts, so a shell that has not arrived yet is not offline. An expired
  // sign-in also turns this off, which stops a timer already running.
  const offline = shell?.online === false && !expired;
  const [showOffline, setShowOffline] = useState(false);
  useEffect(() => {
    if (!offline) return undefined;
    const timer = setTimeout(() => setShowOffline(true), OFFLINE_PATIENCE_MS);
    // Runs when offline ends or the component unmounts. Back after 1500 ms, the timer is cleared
    // before it fires; back after 5000 ms, the banner goes at once.
    return () => {
      clearTimeout(timer);
      setShowOffline(false);
    };
  }, [offline]);
  // The URL constructor throws on text it cannot parse, so canParse is asked first and host falls
  // back to an empty string.
  const { origin = "", at_service: isAtService } = shell?.identity ?? {};
  const host = URL.canParse(origin) ? new URL(origin).host : "";
  const only = (key: string, text: string) => [
    <InlineBanner key={key} tone="warning">
      {text}
    </InlineBanner>,
  ];
  if (expired) {
    return [
      <InlineBanner
        key="expired"
        tone="danger"
        actionLabel={t("desktop.shell.reauth_action")}
        onAction={() => void signIn({ origin })}
      >
        {t(`desktop.shell.reauth_${isAtService ? "service" : "message"}`, { host })}
      </InlineBanner>,
    ];
  }
  const gap = shell?.service_version;
  if (gap) return only("version", t(`desktop.shell.service_${gap}`, { host }));
  // While the shell is undefined the comparison with 0 is false, so loading is not mistaken for
  // having no workspace.
  if (isAtService && shell?.workspaces.length === 0)
    return only("no-space", t("desktop.shell.no_space", { host }));
  const loss = shell?.store_loss;
  return [
    ...(showOffline ? only("offline", t("desktop.shell.offline")) : []),
    loss && (
      <InlineBanner key="loss" tone="warning" onDismiss={() => void dismissLoss({})}>
        <span className="select-text">
          {loss.messages === null
            ? t("desktop.shell.store_emptied", { path: loss.path })
            : t("desktop.shell.store_repaired", { messages: loss.messages, path: loss.path })}
        </span>
      </InlineBanner>
    ),
  ].filter(Boolean);
}
