import type { ResolvedLink } from "@orvane/protocol/app-links";
import type { ComponentProps, MouseEvent } from "react";
import type { LinkNavigation } from "./prose-context.ts";

interface AppLinkProps extends Omit<ComponentProps<"a">, "target"> {
  readonly target: ResolvedLink;
  readonly onNavigateLink: ((navigation: LinkNavigation) => void) | undefined;
}

/** Leads to a place within the application, or to a window of its own with a key or the wheel. */
export function AppLink({ href, target, onNavigateLink, ...props }: AppLinkProps) {
  const open = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    const wantsWindow = event.metaKey || event.ctrlKey || event.button === 1;
    onNavigateLink?.({ target, openDetached: wantsWindow && target.canOpenDetached });
  };
  return (
    <a
      {...props}
      href={href}
      onClick={open}
      onAuxClick={(event) => event.button === 1 && open(event)}
    />
  );
}
