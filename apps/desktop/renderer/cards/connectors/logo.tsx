/*
 * Draws a connector's mark as one of three things: a plug for a name that begins with "mcp_" and
 * is no app connector, the avatar image, or the first letter of the title. App connectors get the
 * letter, as does an empty name that yields no source or an image that failed to load.
 */
import { appConnectors } from "@orvane/protocol/connector-names";
import { Plug } from "lucide-react";
import { useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { mergeClassNames } from "../../design/class-names.ts";

interface ConnectorLogoProps {
  readonly name: string;
  readonly title: string;
  readonly className?: string;
}

export function ConnectorLogo({ name, title, className = "" }: ConnectorLogoProps) {
  const source = name && toMediaUrl(`/api/app/connectors/${encodeURIComponent(name)}/avatar`);
  // Keeps the address that failed, not a flag: when the name changes, the new source differs from
  // it and is tried without a reset.
  const [failed, setFailed] = useState<string>();
  const isApp = appConnectors.some((app) => app === name);
  const isOwnServer = name.startsWith("mcp_") && !isApp;
  const shows = !isOwnServer && !isApp && source !== "" && failed !== source;
  return (
    <span
      aria-hidden="true"
      className={mergeClassNames(
        "flex size-9 shrink-0 items-center justify-center rounded-[9px] font-semibold",
        shows ? "bg-white ring-1 ring-black/10" : "bg-muted text-muted-foreground",
        className,
      )}
    >
      {isOwnServer && <Plug className="size-1/2" />}
      {shows && (
        <img
          src={source}
          alt=""
          draggable={false}
          onError={() => setFailed(source)}
          className="size-3/5 object-contain"
        />
      )}
      {!shows && !isOwnServer && title.charAt(0).toUpperCase()}
    </span>
  );
}
