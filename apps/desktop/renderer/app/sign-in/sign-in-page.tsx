/*
 * Lays out the screen for somebody who isn't signed in: a decorative pane on wide windows, and
 * beside it the column where signing in happens. What to show arrives through the props, and the
 * page keeps no state of its own. Notices about services the person was signed out of come first,
 * then buttons for accounts that can be taken up again, then the way through the browser. When
 * there are such accounts, they take the focus and the main look, and the browser button steps
 * back.
 */
import type { KnownAccount } from "@orvane/protocol/records/workspace";
import { Globe } from "lucide-react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useScreenTracking } from "../../data/screens.ts";
import { AppLogo } from "../../design/app-logo.tsx";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { LegalLinks } from "../legal-links.tsx";
import { SignInSteps } from "./sign-in-steps.tsx";

interface SignInPageProps {
  /**
   * Null when no invitation is waiting; the steps then start with an empty field.
   */
  readonly pendingInviteCode: string | null;
  /** Accounts at services that wait here for whoever signed out. */
  readonly left: readonly KnownAccount[];
  /**
   * Whole origins including the scheme, since new URL throws on a bare host name. Each one also
   * serves as a React key, so the list should hold no duplicates.
   */
  readonly signedOutOf: readonly string[];
}

/**
 * Passing isLast when accounts are left gives the browser button the outline look and takes its
 * autofocus away, so it doesn't compete with the first button of LeftAccounts.
 */
export function SignInPage({ pendingInviteCode, left, signedOutOf }: SignInPageProps) {
  const { t } = useI18n();
  useScreenTracking("sign_in");

  return (
    <main className="grid h-screen auto-rows-[minmax(min-content,1fr)] overflow-auto lg:grid-cols-[1.05fr_0.95fr]">
      <Welcome />
      <div className="relative flex flex-col items-center justify-center px-8 pt-12 pb-6">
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
          {signedOutOf.map((origin) => (
            <p key={origin} className="mb-3 wrap-anywhere rounded-lg bg-muted px-3 py-2 text-sm">
              {t("desktop.sign.signed_out_of", { host: new URL(origin).host })}
            </p>
          ))}
          <LeftAccounts accounts={left} />
          <SignInSteps pendingInviteCode={pendingInviteCode} isLast={left.length > 0} />
          <nav
            aria-label={t("common.legal.title")}
            className="mt-10 flex flex-wrap gap-x-4 gap-y-1 text-muted-foreground text-xs"
          >
            <LegalLinks className="underline underline-offset-2 hover:text-foreground" />
          </nav>
        </div>
        <span className="grow" />
        <div className="pt-8 lg:hidden">
          <Teammates />
        </div>
      </div>
    </main>
  );
}

/**
 * Returns the buttons as a plain array without a wrapper, so an empty list adds nothing to the
 * page.
 */
function LeftAccounts({ accounts }: { readonly accounts: readonly KnownAccount[] }) {
  const { t } = useI18n();
  // One pending flag for the whole list: choosing an account disables the others, too, until the
  // command has ended.
  const { execute, pending } = useCoreCommand("auth.useAccount");
  // The default covers a missing email, and the || below also covers an empty name. With the name
  // "" and an email present, the button shows the email. The host is added because accounts may
  // belong to different services.
  return accounts.map(({ account_key: accountKey, name, email = "", origin }, index) => (
    <Button
      key={accountKey}
      size="lg"
      autoFocus={index === 0}
      className="mb-3 h-auto w-full whitespace-normal py-2.5 wrap-anywhere"
      disabled={pending}
      onClick={() => void execute({ accountKey })}
    >
      {t("desktop.diagnostics.crash_account", {
        name: name || email,
        place: new URL(origin).host,
      })}
    </Button>
  ));
}

/** The teammates that wait inside. */
const faces = ["corner-smile-yellow", "tee-smile-pink", "fold-smile-orange", "arch-smile-blue"].map(
  (face) => ({ kind: "image", value: `/avatars/orvane/${face}.svg`, color: null }) as const,
);

/**
 * Shows from the lg breakpoint up. Below it, the sign-in column brings its own logo and teammates,
 * so the two places have to switch at the same width. The pane is hidden from screen readers, and
 * the heading they get is the h1 of the column. It also serves as an area to drag the window by.
 */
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

/**
 * Rendered in two places with opposite breakpoints, so one of them is visible at a time. The
 * avatars get an empty name because the whole row is decoration and hidden from screen readers.
 */
function Teammates() {
  return (
    <div aria-hidden="true" className="flex gap-3">
      {faces.map((face) => (
        <Avatar key={face.value} name="" avatar={face} size="lg" />
      ))}
    </div>
  );
}

/**
 * Sits absolutely in the top right corner of the column, so its parent must stay positioned. The
 * heading beside it keeps padding on the right, so that a long title doesn't run under the button.
 */
function LanguageMenu() {
  // A choice goes straight to setLocale, with no step to confirm it. Each entry shows its
  // nativeLabel and carries its own lang, so a screen reader can pronounce it in that language
  // rather than in the current one.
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
