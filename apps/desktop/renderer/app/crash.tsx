// The last screen: it depends on nothing that may have failed.

import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import type { BootstrapData } from "@orvane/protocol/records/workspace";
import { Component, type ReactNode, useEffect, useState } from "react";
import { Button } from "../design/button.tsx";
import { translateFor } from "../i18n/provider.tsx";

/**
 * Shows its own screen in place of the children once one of them throws while rendering. React
 * offers this to class components alone. Nothing sets `failed` back, so the way out is a reload of
 * the page.
 */
export class CrashBoundary extends Component<
  { readonly children: ReactNode },
  { readonly failed: boolean }
> {
  override state = { failed: false };

  /**
   * React calls this during rendering, so it may do no more than return the new state. The command
   * to the shell waits for `componentDidCatch`.
   */
  static getDerivedStateFromError() {
    return { failed: true };
  }

  /**
   * Has the shell forget its last answers, so that a reload does not begin with them. A missing
   * bridge or a refusal is passed over, for an error here would hit the screen meant to catch
   * errors.
   */
  override componentDidCatch() {
    window.orvane?.command("system.forgetLastAnswers", {}).catch(() => undefined);
  }

  override render() {
    if (!this.state.failed) {
      // The trigger has to be inside this boundary, as a boundary does not catch what is thrown
      // outside its own children.
      return (
        <>
          <TestCrashTrigger />
          {this.props.children}
        </>
      );
    }
    // Read from the document or the browser and not from a React context, since a provider among
    // the children is gone by now.
    const locale = normalizeLocale(document.documentElement.lang || navigator.language);
    // Puts "desktop." in front of each name: "diagnostics.reload" is looked up as
    // "desktop.diagnostics.reload".
    const text: Translate = (name, values) => translateFor(locale, `desktop.${name}`, values);
    return (
      <main className="grid h-screen place-content-center justify-items-center gap-2 bg-background text-center">
        <h1 className="font-semibold text-lg">{text("diagnostics.crash_title")}</h1>
        <p className="text-muted-foreground text-sm">{text("diagnostics.crash_body")}</p>
        <Button className="mt-4" onClick={() => location.reload()}>
          {text("diagnostics.reload")}
        </Button>
        <OtherAccounts text={text} />
      </main>
    );
  }
}

type Translate = (name: string, values?: Readonly<Record<string, string>>) => string;

/**
 * What a service says may be what no page can draw, each time anew. The way to the person's other
 * accounts, and out of this one, is then here alone.
 */
function OtherAccounts({ text }: { readonly text: Translate }): ReactNode {
  // Stays undefined until the shell answers, and for good if it refuses. No account buttons are
  // drawn then, while the reload button above works regardless.
  const [known, setKnown] = useState<BootstrapData>();
  useEffect(() => {
    window.orvane
      ?.query("auth.getBootstrap", {})
      .then((answer) => answer.ok && setKnown(answer.data as BootstrapData))
      .catch((error: unknown) => console.warn("[Crash] no accounts are known:", error));
  }, []);
  // The reload waits for the command, so the new page starts with the chosen account and not with
  // the one that crashed.
  const choose = async (accountKey: string) => {
    await window.orvane?.command("auth.useAccount", { accountKey });
    location.reload();
  };
  const signOut = async (accountKey: string) => {
    // There is no room for a question here, and nothing is lost.
    await window.orvane?.command("auth.signOut", { accountKey, keepsWayBack: true });
    location.reload();
  };
  const accounts = known?.accounts ?? [];
  const isActive = ({ account_key }: { readonly account_key: string }) =>
    account_key === known?.active_account_key;
  const placeOf = ({ origin, here }: (typeof accounts)[number]) =>
    here ? text("accounts.here") : new URL(origin).host;
  // Signing out is offered for the active account, and just when it belongs to a service
  // elsewhere. An account that is `here` gets no such button.
  const failed = accounts.find((account) => isActive(account) && !account.here);
  return (
    <>
      {accounts
        .filter((account) => !isActive(account))
        .map((account) => (
          <Button
            key={account.account_key}
            variant="outline"
            onClick={() => void choose(account.account_key)}
          >
            {text("diagnostics.crash_account", {
              name: String(account.name || account.email),
              place: placeOf(account),
            })}
          </Button>
        ))}
      {failed && (
        <Button variant="ghost" onClick={() => void signOut(failed.account_key)}>
          {text("diagnostics.crash_sign_out", { place: placeOf(failed) })}
        </Button>
      )}
    </>
  );
}

/** The debug menu of development builds tries out this very screen. */
function TestCrashTrigger(): ReactNode {
  // Goes through state because React boundaries catch what is thrown while rendering, but not what
  // an event listener throws.
  const [crash, setCrash] = useState(false);
  useEffect(() => {
    const trigger = () => setCrash(true);
    addEventListener("orvane:test-crash", trigger);
    return () => removeEventListener("orvane:test-crash", trigger);
  }, []);
  if (crash) throw new Error("Test crash of the renderer");
  return null;
}
