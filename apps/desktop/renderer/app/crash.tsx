// The last screen: it depends on nothing that may have failed.

import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import { Component, type ReactNode, useEffect, useState } from "react";
import { Button } from "../design/button.tsx";
import { translateFor } from "../i18n/provider.tsx";

export class CrashBoundary extends Component<
  { readonly children: ReactNode },
  { readonly failed: boolean }
> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) {
      return (
        <>
          <TestCrashTrigger />
          {this.props.children}
        </>
      );
    }
    const locale = normalizeLocale(document.documentElement.lang || navigator.language);
    const text = (name: string) => translateFor(locale, `desktop.diagnostics.${name}`);
    return (
      <main className="grid h-screen place-content-center justify-items-center gap-2 bg-background text-center">
        <h1 className="font-semibold text-lg">{text("crash_title")}</h1>
        <p className="text-muted-foreground text-sm">{text("crash_body")}</p>
        <Button className="mt-4" onClick={() => location.reload()}>
          {text("reload")}
        </Button>
      </main>
    );
  }
}

/** The debug menu of development builds tries out this very screen. */
function TestCrashTrigger(): ReactNode {
  const [crash, setCrash] = useState(false);
  useEffect(() => {
    const trigger = () => setCrash(true);
    addEventListener("orvane:test-crash", trigger);
    return () => removeEventListener("orvane:test-crash", trigger);
  }, []);
  if (crash) throw new Error("Test crash of the renderer");
  return null;
}
