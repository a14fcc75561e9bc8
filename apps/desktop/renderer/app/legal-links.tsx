import { SERVICE_ORIGIN } from "@orvane/protocol/service";
import { useI18n } from "../i18n/provider.tsx";

const legalPages = [
  ["terms", "/terms-of-service"],
  ["privacy", "/privacy-policy"],
  ["refunds", "/refund-cancellation-policy"],
] as const;

/** Links only: whoever shows them says how they stand together. `className` is that of each. */
export function LegalLinks({ className }: { readonly className: string }) {
  const { t } = useI18n();
  return legalPages.map(([name, path]) => (
    <a
      key={name}
      href={SERVICE_ORIGIN + path}
      target="_blank"
      rel="noopener noreferrer"
      className={className}
    >
      {t(`common.legal.${name}`)}
    </a>
  ));
}
