// The user's own settings on this computer.

import { Info, SlidersHorizontal, UserRound } from "lucide-react";
import { type FormEvent, type ReactNode, useState } from "react";
import { CoreCallError, useErrorText } from "../../data/errors.ts";
import { useApiRequest, useCoreCommand } from "../../data/hooks.ts";
import { useWorkbenchOverlays, useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { AppLogo } from "../../design/app-logo.tsx";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../design/dialog.tsx";
import { Input } from "../../design/input.tsx";
import { SelectField } from "../../design/select.tsx";
import { type Theme, useTheme } from "../../design/theme.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useDialogFocusReturn } from "../shell/focus-return.ts";
import { useUpdateState } from "../updates/use-updates.ts";

const pages = {
  profile: { title: "settings.account.profile.title", icon: UserRound, Page: ProfilePage },
  preferences: {
    title: "settings.account.preferences.title",
    icon: SlidersHorizontal,
    Page: PreferencesPage,
  },
  about: { title: "desktop.about.title", icon: Info, Page: AboutPage },
} as const;

type PageId = keyof typeof pages;

export function SettingsDialog() {
  const { t } = useI18n();
  const { settingsOpen: open, settingsTab } = useWorkbenchOverlays();
  const { openSettings, closeSettings } = useWorkbenchStore();
  const finalFocus = useDialogFocusReturn(open);
  const tab: PageId =
    settingsTab in pages
      ? (settingsTab as PageId)
      : settingsTab === "appearance"
        ? "preferences"
        : "profile";
  const { Page, title } = pages[tab];
  return (
    <Dialog open={open} onOpenChange={(next) => !next && closeSettings()}>
      <DialogContent
        className="grid h-[min(560px,85vh)] grid-cols-[200px_minmax(0,1fr)] gap-0 overflow-hidden p-0 sm:max-w-3xl"
        finalFocus={finalFocus}
      >
        <nav
          aria-label={t("settings.account.title")}
          className="flex flex-col gap-0.5 border-r bg-sidebar p-3"
        >
          <div className="px-2 pt-1 pb-2 font-semibold">{t("common.nav.settings")}</div>
          {(Object.keys(pages) as PageId[]).map((id) => {
            const { icon: Icon, title: name } = pages[id];
            return (
              <button
                key={id}
                type="button"
                aria-current={id === tab ? "page" : undefined}
                onClick={() => openSettings(id)}
                className="flex h-8 items-center gap-2.5 rounded-lg px-2 text-left hover:bg-accent/60 aria-[current=page]:bg-accent"
              >
                <Icon className="size-4 text-muted-foreground" /> {t(name)}
              </button>
            );
          })}
        </nav>
        <div className="overflow-y-auto p-6">
          <DialogTitle className="mb-4">{t(title)}</DialogTitle>
          <Page />
        </div>
      </DialogContent>
    </Dialog>
  );
}

interface SettingProps {
  readonly label: string;
  readonly hint?: string;
  readonly children: ReactNode;
}

function Setting({ label, hint, children }: SettingProps) {
  return (
    <div className="flex items-center justify-between gap-6 border-b py-3.5 last:border-0">
      <div>
        <div className="font-medium">{label}</div>
        {hint && <p className="text-muted-foreground text-xs">{hint}</p>}
      </div>
      {children}
    </div>
  );
}

function ProfilePage() {
  const { t } = useI18n();
  const toast = useToast();
  const errorText = useErrorText();
  const viewer = useWorkspaceIdentity();
  const { execute, pending } = useApiRequest();
  const { execute: signOut } = useCoreCommand("auth.signOut");
  const [name, setName] = useState(viewer?.name ?? "");
  if (!viewer) return null;
  const save = async (event: FormEvent) => {
    event.preventDefault();
    const result = await execute({
      method: "PATCH",
      path: "/api/app/me",
      body: { name: name.trim() },
    });
    if (result.ok) toast.success(t("settings.account.profile.saved"));
    else
      toast.error(
        errorText(new CoreCallError(result.error), t("settings.account.profile.save_failed")),
      );
  };
  return (
    <>
      <form onSubmit={(event) => void save(event)} className="flex items-end gap-4 border-b pb-5">
        <EntityAvatar
          kind="person"
          name={viewer.name || viewer.email}
          src={viewer.avatar_url}
          size={56}
        />
        <label htmlFor="profile-name" className="flex grow flex-col gap-1.5">
          {t("settings.account.profile.name")}
          <Input
            id="profile-name"
            value={name}
            placeholder={t("settings.account.profile.name_placeholder")}
            onChange={(event) => setName(event.target.value)}
          />
        </label>
        <Button
          type="submit"
          className="h-9"
          loading={pending}
          disabled={!name.trim() || name.trim() === viewer.name}
        >
          {t("settings.account.profile.save")}
        </Button>
      </form>
      <Setting label={t("settings.account.profile.email")}>
        <span className="text-muted-foreground">{viewer.email}</span>
      </Setting>
      <Setting label={t("common.sign.sign_out_title")}>
        <Button variant="outline" onClick={() => void signOut({ accountKey: viewer.account_key })}>
          {t("common.sign.sign_out_title")}
        </Button>
      </Setting>
    </>
  );
}

function PreferencesPage() {
  const { t, locale, setLocale, supportedLocales } = useI18n();
  const { theme, setTheme } = useTheme();
  const { execute: setAppearance } = useCoreCommand("settings.setAppearance");
  const chooseTheme = (next: Theme) => {
    setTheme(next);
    void setAppearance({ theme: next });
  };
  return (
    <>
      <Setting
        label={t("settings.account.preferences.theme")}
        hint={t("desktop.settings.theme_hint")}
      >
        <SelectField
          size="sm"
          className="w-44"
          aria-label={t("settings.account.preferences.theme")}
          value={theme}
          onValueChange={chooseTheme}
          options={(["system", "light", "dark"] as const).map((value) => ({
            value,
            label: t(`settings.account.preferences.theme_${value}`),
          }))}
        />
      </Setting>
      <Setting label={t("settings.account.preferences.language")}>
        <SelectField
          size="sm"
          className="w-44"
          aria-label={t("settings.account.preferences.language")}
          value={locale}
          onValueChange={setLocale}
          options={supportedLocales.map(({ code, nativeLabel }) => ({
            value: code,
            label: nativeLabel,
          }))}
        />
      </Setting>
    </>
  );
}

function AboutPage() {
  const { t } = useI18n();
  const state = useUpdateState();
  const { execute: check, pending } = useCoreCommand("system.checkForUpdate");
  return (
    <div className="flex items-center gap-4">
      <AppLogo size={56} />
      <div>
        <div className="font-semibold text-lg">Orvane</div>
        <div className="text-muted-foreground">
          {t("desktop.about.version", { version: state?.current_version ?? "" })}
        </div>
      </div>
      <Button
        variant="outline"
        className="ml-auto"
        loading={pending}
        onClick={() => void check({ manual: true })}
      >
        {t("desktop.about.check_updates")}
      </Button>
    </div>
  );
}
