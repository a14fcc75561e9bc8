/*
 * Lists the devices an account is signed in on and offers the ways out: ending one session or all
 * others, signing out here, and deleting the account. Session records are first turned into
 * devices with a readable label and a time in milliseconds, then sorted and drawn one per row.
 * Accounts at a service can also make a link that signs in another device. Signing out and the
 * clean-up after a deletion are left to the caller.
 */
import { invitationLink } from "@orvane/protocol/invitation";
import type { AuthSessionRecord } from "@orvane/protocol/records/account";
import { Monitor, ShieldCheck, Smartphone } from "lucide-react";
import { useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useIsUnpaid, useWorkspaceIdentity } from "../../data/workspace.ts";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import { Input } from "../../design/input.tsx";
import { LoadFailure } from "../../design/load-failure.tsx";
import { LabeledControlRow, SettingsBox, SettingsSection } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useToast } from "../../design/toast.tsx";
import { formatLocaleRelative } from "../../i18n/format.ts";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { AccountDeletion } from "./account-deletion.tsx";
import { parseUserAgent } from "./user-agent.ts";

/**
 * What a row needs of a session. The token names the session when it is revoked and is the key of
 * its row; the time is in milliseconds, so that it can be sorted and subtracted.
 */
interface SignedInDevice {
  readonly token: string;
  readonly label: string;
  readonly mobile: boolean;
  readonly current: boolean;
  readonly updated_at: number;
  readonly ip: string | null;
}

/**
 * Joins browser and platform, leaving out whichever is not known, so no separator dangles. With
 * neither the label is empty, and Device puts its own words in place.
 */
function deviceOf(record: AuthSessionRecord): SignedInDevice {
  const { browser, platform, mobile } = parseUserAgent(record.userAgent);
  return {
    token: record.token,
    label: [browser, platform].filter(Boolean).join(" · "),
    mobile,
    current: record.current,
    updated_at: Date.parse(record.updatedAt),
    ip: record.ipAddress,
  };
}

/**
 * The time is told in minutes, then hours, then days, each to the nearest one. It is the service's,
 * whose clock may be ahead.
 */
function lastActiveText(locale: string, time: number): string {
  // Never above zero: a time three minutes ahead would round to 3 and is told as now. Past times
  // are negative, so 150 minutes ago is -150.
  const minutes = Math.min(0, Math.round((time - Date.now()) / 60_000));
  const size = Math.abs(minutes);
  if (size < 60) return formatLocaleRelative(locale, minutes, "minute", { numeric: "auto" });
  // The unit is chosen before the value is rounded. 150 minutes make -2.5 hours, which Math.round
  // takes up to -2; 1439 minutes are still told as 24 hours, and 1440 as one day.
  const [value, unit] =
    size < 1440 ? ([minutes / 60, "hour"] as const) : ([minutes / 1440, "day"] as const);
  return formatLocaleRelative(locale, Math.round(value), unit, { numeric: "auto" });
}

interface AccountSessionsProps {
  readonly onSignOut: () => void;
  /** The account is no more, and has to leave this computer as well. */
  readonly onDeleted: () => void;
}

/**
 * Takes two ways out, because leaving and deleting end differently: the button calls onSignOut,
 * while the deletion gets onDeleted as its own sign-out. The link shows only when the identity is
 * known and belongs to a service, and an unpaid account reads another hint beside the deletion.
 */
export function AccountSessions({ onSignOut, onDeleted }: AccountSessionsProps) {
  const text = useNamespacedT("settings.account.security");
  const { t } = useI18n();
  const unpaid = useIsUnpaid();
  const me = useWorkspaceIdentity();
  return (
    <SettingsSection icon={ShieldCheck} title={text("title")} description={text("description")}>
      <div>
        <h3 className="font-medium">{text("devices")}</h3>
        <p className="text-muted-foreground text-xs">{text("devices_hint")}</p>
        <DeviceList />
        <Button variant="outline" onClick={onSignOut}>
          {text("sign_out")}
        </Button>
      </div>
      {me?.at_service && <SignInLink origin={me.origin} />}
      <SettingsBox>
        <LabeledControlRow
          label={text("delete_account")}
          hint={unpaid ? t("desktop.account.delete_hint") : text("delete_account_hint")}
        >
          <AccountDeletion onSignOut={onDeleted} />
        </LabeledControlRow>
      </SettingsBox>
    </SettingsSection>
  );
}

/** Nobody gets in to a service by their name alone: one device opens the way for the next. */
function SignInLink({ origin }: { readonly origin: string }) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  const { execute, pending } = useCoreCommand("POST /api/auth/sign-in-link");
  // Undefined until a link was made, which keeps the row with the field and the copy button away.
  // It is held only in this component and is gone once the page is left.
  const [link, setLink] = useState<string>();
  const make = async () => {
    // If the request fails, a link made before stays on view; if it succeeds, the new one takes
    // its place.
    const made = await execute({});
    if (made.ok) setLink(invitationLink(origin, made.data.code));
  };
  const label = t("desktop.accounts.link_title");
  return (
    <SettingsBox>
      <LabeledControlRow label={label} hint={t("desktop.accounts.link_hint")}>
        <Button variant="outline" loading={pending} onClick={() => void make()}>
          {t("desktop.accounts.link_make")}
        </Button>
      </LabeledControlRow>
      {link !== undefined && (
        <div className="flex gap-2 px-4 py-3">
          <Input readOnly aria-label={label} value={link} />
          <Button variant="outline" onClick={() => void copy(link)}>
            {t(copied ? "desktop.preview.copied" : "desktop.message.copy")}
          </Button>
        </div>
      )}
    </SettingsBox>
  );
}

/**
 * Shows a placeholder, a failure or the list, depending on the query. The session in use comes
 * first and has no button to revoke it; signing out is the way to end that one. The button for all
 * others shows only when there is another.
 */
function DeviceList() {
  const { t } = useI18n();
  const toast = useToast();
  const query = useApiQuery("GET /api/auth/list-sessions", {});
  const failed = t("settings.account.security.revoke_failed");
  // Both commands report a failure with the same text, but each keeps a pending state of its own.
  const one = useCoreCommand("POST /api/auth/revoke-session", failed);
  const others = useCoreCommand("POST /api/auth/revoke-other-sessions", failed);
  // Either request locks all the buttons of the list, so that revocations are not started on top
  // of each other.
  const pending = one.pending || others.pending;
  // Data is looked at before the error, so a list that is already there stays on view even if the
  // query reports a failure.
  if (!query.data)
    return query.isError ? (
      <LoadFailure
        query={query}
        failed={t("desktop.settings.devices_unavailable")}
        className="py-4"
      />
    ) : (
      <Skeleton className="my-4 h-12" />
    );
  // The mapping makes a new array, so sorting in place does not disturb the data held by the
  // query. For a right device that is current and a left one that is not, the first difference is
  // 1, which puts the right one first; otherwise the later time wins.
  const devices = query.data
    .map(deviceOf)
    .sort(
      (left, right) =>
        Number(right.current) - Number(left.current) || right.updated_at - left.updated_at,
    );
  const revokeOthers = async () => {
    // Success is told only here; revoking a single session shows a message only when it fails.
    if ((await others.execute({})).ok) toast.success(t("settings.account.security.revoked_others"));
  };
  return (
    <>
      <ul className="my-3 divide-y rounded-xl border">
        {devices.map((device) => (
          <li key={device.token} className="flex items-center gap-3 px-4 py-3">
            <Device device={device} />
            {!device.current && (
              <Button
                size="sm"
                variant="outline"
                disabled={pending}
                onClick={() => void one.execute({ body: { token: device.token } })}
              >
                {t("settings.account.security.revoke")}
              </Button>
            )}
          </li>
        ))}
      </ul>
      {devices.some(({ current }) => !current) && (
        <Button
          variant="outline"
          className="mr-2"
          disabled={pending}
          onClick={() => void revokeOthers()}
        >
          {t("settings.account.security.revoke_others")}
        </Button>
      )}
    </>
  );
}

/**
 * Draws one row without its button. The time is worked out while drawing, so it moves on only when
 * the row is drawn again.
 */
function Device({ device }: { readonly device: SignedInDevice }) {
  const { t, locale } = useI18n();
  const { label, mobile, current, ip, updated_at: updatedAt } = device;
  const Icon = mobile ? Smartphone : Monitor;
  // Whoever reads this is using it.
  const time = lastActiveText(locale, current ? Date.now() : updatedAt);
  return (
    <>
      <Icon className="size-5 shrink-0 text-muted-foreground" />
      <div className="mr-auto min-w-0">
        <div className="flex items-center gap-2 font-medium">
          {label || t("settings.account.security.unknown_device")}
          {current && <Badge tone="success">{t("settings.account.security.this_device")}</Badge>}
        </div>
        <div className="text-muted-foreground text-xs">
          {t("settings.account.security.last_active", { time })}
          {ip && ` · ${ip}`}
        </div>
      </div>
    </>
  );
}
