import { useI18n } from "../i18n/provider.tsx";
import { useCopied } from "./copied.ts";

/** Somebody may be asked for the number of something. Nobody else needs to see it. */
export function CopyId({ id }: { readonly id: string }) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  return (
    <button
      type="button"
      title={id}
      onClick={() => void copy(id, id)}
      className="text-link text-ui hover:underline"
    >
      {t(copied ? "desktop.preview.copied" : "desktop.identity.copy_id")}
    </button>
  );
}
