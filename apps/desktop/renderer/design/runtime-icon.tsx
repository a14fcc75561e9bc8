import { Bot, Cloud, Monitor } from "lucide-react";
import { useI18n } from "../i18n/provider.tsx";

interface RuntimeIconProps {
  readonly kind: "cloud" | "local";
  readonly className?: string;
}

/** Where an agent runs. In a workspace on this computer, none is in the cloud. */
export function RuntimeIcon({ kind, className }: RuntimeIconProps) {
  const { isAtHome } = useI18n();
  const Icon = kind === "local" ? Monitor : isAtHome ? Bot : Cloud;
  return <Icon className={className} />;
}
