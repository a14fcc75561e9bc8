import { SERVICE_ORIGIN } from "@orvane/protocol/service";
import { Globe } from "lucide-react";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useScreenTracking } from "../../data/screens.ts";
import { AppLogo } from "../../design/app-logo.tsx";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { INVITE_CODE_PATTERN, InviteCodeEntry } from "./invite-code.tsx";

export function SignInPage({ pendingInviteCode }: { readonly pendingInviteCode: string | null }) {
  const { t } = useI18n();
  const [code, setCode] = useState(pendingInviteCode ?? "");
  const { execute, pending } = useCoreCommand("auth.startBrowserSignIn");
  /** Where the browser was sent. */
  const [address, setAddress] = useState<string>();
  useScreenTracking("sign_in");

  const signIn = async () => {
    const inviteCode = code.trim();
    const result = await execute({
      origin: SERVICE_ORIGIN,
      inviteCode: INVITE_CODE_PATTERN.test(inviteCode) ? inviteCode : null,
    });
    if (result.ok) setAddress(result.data?.address);
  };

  return (
    <main className="grid h-screen overflow-auto lg:grid-cols-[1.05fr_0.95fr]">
      <Welcome />
      <div className="relative flex min-h-screen flex-col items-center justify-center px-8 pt-12 pb-6">
        <div className="absolute inset-x-0 top-0 h-12 [-webkit-app-region:drag]" />
        <span className="grow" />
        <div className="relative w-full max-w-90">
          <div className="mb-10 flex items-center gap-2.5 font-semibold text-base lg:hidden">
            <AppLogo size={32} /> Orvane
          </div>
          <LanguageMenu />
          <h1 className="mb-1.5 pr-12 font-semibold text-2xl tracking-tight">
            {t("common.sign.entry_title", { name: "Orvane" })}
          </h1>
          <p className="mb-8 text-muted-foreground text-sm">{t("common.sign.entry_description")}</p>
          {address ? (
            <Waiting address={address} pending={pending} onRetry={() => void signIn()} />
          ) : (
            <Button size="lg" className="w-full" loading={pending} onClick={() => void signIn()}>
              {!pending && <Globe />}
              {t("desktop.sign.continue_browser")}
            </Button>
          )}
          <InviteCodeEntry
            code={code}
            onChange={(next) => {
              setCode(next);
              // What waits in the browser knows the code from before.
              setAddress(undefined);
            }}
          />
          <LegalLinks />
        </div>
        <span className="grow" />
        <div className="lg:hidden">
          <Teammates />
        </div>
      </div>
    </main>
  );
}

interface WaitingProps {
  readonly address: string;
  readonly pending: boolean;
  readonly onRetry: () => void;
}

/** Nothing tells whether a browser came up, so the way there by hand always shows. */
function Waiting({ address, pending, onRetry }: WaitingProps) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  return (
    <div role="status" className="rounded-xl border bg-muted/50 p-4">
      <p className="font-medium text-sm">{t("desktop.sign.waiting_title")}</p>
      <p className="mt-1 text-muted-foreground">{t("desktop.sign.waiting_body")}</p>
      <div className="mt-3 flex flex-wrap gap-2">
        <Button variant="outline" onClick={() => void copy(address, address)}>
          {t(copied ? "desktop.preview.copied" : "desktop.sign.copy_address")}
        </Button>
        <Button variant="outline" loading={pending} onClick={onRetry}>
          {t("desktop.sign.try_again")}
        </Button>
      </div>
    </div>
  );
}

/** The teammates that wait inside. */
const faces = ["corner-smile-yellow", "tee-smile-pink", "fold-smile-orange", "arch-smile-blue"].map(
  (face) => ({ kind: "image", value: `/avatars/orvane/${face}.svg`, color: null }) as const,
);

function Welcome() {
  const { t } = useI18n();
  return (
    <aside
      aria-hidden="true"
      className="hidden flex-col justify-between bg-sidebar p-10 [-webkit-app-region:drag] lg:flex"
    >
      <div className="flex items-center gap-2.5 font-semibold text-base">
        <AppLogo size={32} /> Orvane
      </div>
      <div className="max-w-100">
        <p className="mb-4 font-serif text-5xl leading-[1.1] tracking-tight">
          {t("website.home.hero.title")}
        </p>
        <p className="text-base text-muted-foreground leading-relaxed">
          {t("website.home.hero.subtitle")}
        </p>
      </div>
      <div className="ml-auto">
        <Teammates />
      </div>
    </aside>
  );
}

function Teammates() {
  return (
    <div aria-hidden="true" className="flex gap-3">
      {faces.map((face) => (
        <Avatar key={face.value} name="" avatar={face} size="lg" />
      ))}
    </div>
  );
}

function LanguageMenu() {
  const { t, locale, setLocale, offeredLocales } = useI18n();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label={t("website.shared.controls.language")}
        render={
          <Button variant="outline" size="icon" className="absolute top-0 right-0 rounded-full" />
        }
      >
        <Globe />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" sideOffset={8} className="w-44">
        <DropdownMenuRadioGroup value={locale} onValueChange={setLocale}>
          {offeredLocales.map(({ code, nativeLabel }) => (
            <DropdownMenuRadioItem key={code} value={code}>
              <span lang={code}>{nativeLabel}</span>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

const legalPages = [
  ["terms", "terms-of-service"],
  ["privacy", "privacy-policy"],
  ["refunds", "refund-cancellation-policy"],
] as const;

export function LegalLinks() {
  const { t } = useI18n();
  return (
    <nav
      aria-label={t("common.legal.title")}
      className="mt-10 flex flex-wrap gap-x-4 gap-y-1 text-muted-foreground text-xs"
    >
      {legalPages.map(([name, page]) => (
        <a
          key={name}
          href={`${SERVICE_ORIGIN}/${page}`}
          target="_blank"
          rel="noopener noreferrer"
          className="underline underline-offset-2 hover:text-foreground"
        >
          {t(`common.legal.${name}`)}
        </a>
      ))}
    </nav>
  );
}
