import { FilePlus2 } from "lucide-react";
import { useI18n } from "../../i18n/provider.tsx";

/** Covers what takes the files that are held over it. */
export function DropHint() {
  const { t } = useI18n();
  return (
    <div className="pointer-events-none absolute inset-0 z-30 flex items-center justify-center gap-2 rounded-2xl bg-primary-soft/90 font-medium text-link outline-2 outline-primary outline-dashed -outline-offset-4">
      <FilePlus2 className="size-5" /> {t("settings.threads.composer_drop_hint")}
    </div>
  );
}
